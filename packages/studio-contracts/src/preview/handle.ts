/** One element of one document inside a preview frame. It dies with the document. */
export type Handle = string;
