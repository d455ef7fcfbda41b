/** `path`: relative to the project; a folder beside it is "reference:" and its absolute path. */
export interface Attachment {
  path: string;
  kind: string;
  name?: string;
  readOnly?: boolean;
  origin?: 'list' | 'dialog';
  /** The video that a remix follows. */
  role?: 'reference';
  brand?: Record<string, unknown>;
  film?: Record<string, unknown>;
  moment?: Record<string, unknown>;
}
