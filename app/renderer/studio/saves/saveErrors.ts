import type { FileConflict } from '@vantora/studio-contracts/history/write.ts';

/** A request to the studio server that failed. */
export class StudioRequestError extends Error {
  override name = 'StudioRequestError';
  readonly status: number;
  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

/** The file changed outside this editor while an edit was on its way: the text on disk stays. */
export class StudioFileConflictError extends StudioRequestError {
  override name = 'StudioFileConflictError';
  readonly filePath: string;
  readonly currentVersion: string;
  readonly currentContent: string;
  readonly attemptedContent: string;
  constructor({ path, currentVersion, currentContent }: FileConflict, attemptedContent: string) {
    super(
      `${path} changed outside Studio at the same place. The edit was not written, so nothing was overwritten.`,
      409,
    );
    this.filePath = path;
    this.currentVersion = currentVersion;
    this.currentContent = currentContent;
    this.attemptedContent = attemptedContent;
  }
}
