export const PLAYER_TAG = 'vantora-player';
/** Sent to the document when each of several players has its first picture. */
export const ALL_PAINTED_EVENT = 'vantora-players-painted';
