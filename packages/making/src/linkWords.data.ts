/** What is said when a link brings nothing. `ended` goes by the service's own codes. */
export interface LinkWords {
  /**
   * Looked up for refused requests and for jobs that ended as failed. A code without an entry
   * falls through to more general words.
   */
  ended: Record<string, string>;
  signIn: string;
  unavailable: string;
  /**
   * For a 404 on starting an import; a 404 on looking at a job is `notKnown`.
   */
  notHere: string;
  /**
   * Takes the time of day from the gate's `opensAt`, already formatted.
   */
  tooMany: (opensAt: string) => string;
  /** Its time ran out; the import goes on. */
  still: string;
  /**
   * Said when a completed job leaves no usable item, also when only the first video counts and
   * there is none.
   */
  noFile: string;
  notKnown: string;
  /**
   * The last resort for a failed job, when neither its code nor its message gives words.
   */
  failed: string;
  /** Words for a download that failed, where its own are not for links. */
  notSaved?: string;
}

/**
 * Speaks to an agent about the person, so its advice is what to ask of them. It has no `notSaved`:
 * a failed download is told in the failure's own message.
 */
export const agentLinkWords: LinkWords = {
  ended: {
    not_found: 'There is no video at this link, or it is private.',
    unsupported: 'Videos cannot be brought in from this site. Ask the person for the file instead.',
    too_long: 'This video is too long to be brought in from a link. Ask the person for the file instead.',
  },
  signIn: 'Bringing a video in from a link needs the person to be signed in.',
  unavailable: 'The import service can’t be reached. Try again in a few minutes: the same import goes on.',
  notHere: "Imports aren't switched on for this app's environment yet.",
  tooMany: (opensAt) =>
    `Snipfold kept refusing imports as too many at once, even after waiting. Don't call again before ${opensAt}: ask the person to upload the video file instead.`,
  still:
    'Still importing when its time ran out. Importing the same url again picks this import back up without starting another; nothing is charged.',
  noFile: 'The import brought no file that could be used.',
  notKnown: "That import job isn't known: it may have expired, or belong to another account. Import the link again.",
  failed: 'The import failed.',
};

/**
 * Speaks to the person directly and names what they can do themselves. The codes in `ended` match
 * those of `agentLinkWords`; a new code needs an entry in both to be explained to both.
 */
export const personLinkWords: LinkWords = {
  ended: {
    not_found: 'There is no video at this link, or it is private. Check the link, or upload the video.',
    unsupported: 'Videos can’t be brought in from this site. Upload the video instead.',
    too_long: 'This video is too long to be brought in from a link. Upload the video instead.',
  },
  signIn: 'Sign in to bring in a video from a link, or upload the video.',
  unavailable: 'The import service can’t be reached. Check your connection, then try again.',
  notHere: 'Links can’t be brought in just now. Upload the video instead.',
  // Reached only after the gate has used up its tries, so the time is when its quiet period ends.
  tooMany: (opensAt) =>
    `You've reached the video link import limit for now. You can import another at ${opensAt}, or upload the video file now.`,
  still: 'This video takes unusually long. Try the link again in a few minutes: the same import goes on.',
  noFile: 'There is no video in this post, and photo posts can’t be imported yet. Paste the link of a video.',
  notKnown: 'This import has expired. Try the link again.',
  failed: 'This video couldn’t be brought in. Try again, or upload the video.',
  notSaved: 'The video couldn’t be downloaded. Check your connection and that the disk has room, then try again.',
};
