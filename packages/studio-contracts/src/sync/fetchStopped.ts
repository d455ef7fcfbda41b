/** With which the fetching of other versions ends when sync was stopped, or their page closed: nothing has failed. */
export const FETCH_STOPPED = 'Sync stopped before those versions finished downloading. Your project is unchanged.';
