/** What a client may say, and the screens that it opens: the first that exists. */
const COMMANDS: readonly (readonly [phrases: readonly string[], screens: readonly string[]])[] = [
  [['market', 'market watch', 'watch'], ['Main.MarketMain']],
  [['order book'], ['Main.OrderBook', 'Main.MOrderBook']],
  [['order entry'], ['Main.OrderEntry']],
];

/** Recognisers begin a phrase with a capital, or not. */
export function screenOf(heard: readonly string[], exists: (screen: string) => boolean): string | undefined {
  const texts = heard.map((text) => text.trim().toLowerCase());
  const command = COMMANDS.find(([phrases]) => phrases.some((phrase) => texts.includes(phrase)));
  return command?.[1].find(exists);
}
