/** Texts that other programs share come in title case, ours in sentence case: "GTD Order Book" reads "GTD order book". */
export const sentenceCase = (text: string): string =>
  text.replace(/\S[ /][A-Z](?=[a-z]+\b)/g, (start) => start.slice(0, 2) + start.slice(2).toLowerCase());
