/** Whoever uses the framework says what day it is for him. */
let tell = () => new Date();

export const today = (): Date => tell();

export function useToday(given: () => Date): void {
  tell = given;
}
