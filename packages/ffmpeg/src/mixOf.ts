/**
 * The filter that lays so many sounds over one another, each as loud as it is. FFmpeg divides them by their number, and by fewer
 * once some have ended; only newer ones can be told not to.
 */
export const mixOf = (count: number, duration: 'longest' | 'first' = 'longest'): string =>
  `amix=inputs=${count}:duration=${duration}:dropout_transition=1000000000,volume=${count}`;
