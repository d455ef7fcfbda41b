import type { FilmPages } from '@vantora/studio-server/captures/filmPages.ts';
import type { FilmPictures } from '@vantora/studio-server/captures/filmPictures.ts';
import type { FilmStills } from '@vantora/studio-server/captures/filmStills.ts';
import type { SignatureOf } from '@vantora/studio-server/files/signature.ts';
import type { PastProjects } from '@vantora/studio-server/history/pastProjects.ts';
import type { ProjectHistories } from '@vantora/studio-server/history/projectHistories.ts';

/** What tools see of the person's films: as they are now, as they were, and in pictures. */
export interface FilmAccess {
  histories: Pick<ProjectHistories, 'historyFor' | 'personWritesSettled'>;
  past: Pick<PastProjects, 'show'>;
  signatureOf: SignatureOf;
  /** Where a hidden page loads a film. */
  addressOf: (projectId: string) => string;
  filmPages: Pick<FilmPages, 'open'>;
  pictures: FilmPictures;
  stills: Pick<FilmStills, 'still'>;
}
