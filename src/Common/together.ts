/** Those who ask in the same moment share one answer. Who has read it and asks again gets another. */
export function together<Result>(read: () => Promise<Result>): () => Promise<Result> {
  let reading: Promise<Result> | undefined;
  return () => {
    if (reading) return reading;
    const asked = read();
    const end = () => {
      if (reading === asked) reading = undefined;
    };
    reading = asked;
    setTimeout(end);
    asked.then(end, end);
    return asked;
  };
}
