/** Whether the client has asked his device to leave out movement. */
export const isStill = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

export const howToScroll = (animate: boolean): ScrollBehavior =>
  animate && !isStill() ? 'smooth' : 'instant';
