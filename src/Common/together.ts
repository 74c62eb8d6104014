/** Those who ask in the same moment share one answer. */
export function together<Result>(read: () => Promise<Result>): () => Promise<Result> {
  let reading: Promise<Result> | undefined;
  return () => {
    if (!reading) {
      reading = read();
      setTimeout(() => {
        reading = undefined;
      });
    }
    return reading;
  };
}
