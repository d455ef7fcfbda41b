/** What this build of the app can do at all. Flags offer of it what they name; they bring nothing that is not there. */
export const buildSupports = {
  /** Films made after a reference video. */
  referenceVideos: true,
  /** Agents that use the person's computer. */
  computerUse: false,
};
