/** What was not counted. */
const NO_VALUE = '–';

/**
 * Only undefined becomes the dash; a counted 0 is shown as 0.
 */
export const numberText = (value: number | undefined): string =>
  value === undefined ? NO_VALUE : value.toLocaleString();

export function watchTime(minutes: number | undefined): string {
  if (minutes === undefined) return NO_VALUE;
  // The unit changes at 90: 89 gives "89 min", while 90 is 1.5 hours and rounds to "2 h".
  return minutes < 90 ? `${Math.round(minutes)} min` : `${Math.round(minutes / 60).toLocaleString()} h`;
}

export const dateText = (text: string | undefined): string =>
  text === undefined ? '' : new Date(text).toLocaleDateString(undefined, { day: 'numeric', month: 'long' });

/** "counted 20 min ago" */
export function agoWords(text: string | undefined, now: number): string | undefined {
  if (text === undefined) return undefined;
  const minutes = Math.round((now - Date.parse(text)) / 60_000);
  // Negated so that NaN from an unreadable date is caught too, along with a time in the future.
  if (!(minutes >= 0)) return undefined;
  if (minutes < 2) return 'counted just now';
  if (minutes < 90) return `counted ${minutes} min ago`;
  // From 2880 minutes on, the date takes the place of the hours.
  return minutes < 48 * 60 ? `counted ${Math.round(minutes / 60)} h ago` : `counted on ${dateText(text)}`;
}
