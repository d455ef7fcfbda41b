/**
 * Keeps the texts for failures around OBS in one table, from which the connection and the replay
 * saving take the messages of their refusals. The path to the server settings is shared, so the
 * three texts that name it stay alike.
 */
const where = 'Tools, then WebSocket Server Settings';

/** What can go wrong with the recording program, and what to do about it. */
export const obsWords = {
  silent: 'OBS didn’t answer. Restart OBS, then connect again.',
  unreachable: `OBS can’t be reached. Open it and turn on its WebSocket server (${where}), then connect again.`,
  wrongPassword: `OBS doesn’t take this password. Copy it from OBS (${where}), then connect again.`,
  noPassword: `OBS asks for its WebSocket password. Copy it from OBS (${where}), then connect again.`,
  ended: 'The connection to OBS has ended. Connect again.',
  tooLate: 'OBS took too long to answer. Connect again.',
  notConnected: 'OBS isn’t connected. Connect again.',
  replayNotSaved: 'OBS didn’t save its replay.',
  closed: 'OBS was closed. Open it, then connect again.',
  closedLive: 'OBS was closed before the recording ended, so it couldn’t be cut. Open OBS, then connect again.',
};
