import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readPage } from '../reading/readPage.ts';
import type { SignatureOf } from '../files/signature.ts';
import type { ServedProject } from '../routes/parts.ts';
import type { ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { FilmStills, StillRequest } from './filmStills.ts';

export interface PictureRequest extends Pick<
  StillRequest,
  'type' | 'quality' | 'clip' | 'element' | 'queue' | 'purpose' | 'first' | 'signal'
> {
  project: Pick<ServedProject, 'id' | 'dir'>;
  /** A scene's page; the film itself without it. */
  path?: ProjectPath;
  at: Seconds;
  /** The picture is no larger; the film's own size without it. */
  within?: Partial<Size>;
}

export interface FilmPicturesParts {
  stills: Pick<FilmStills, 'still'>;
  signatureOf: SignatureOf;
  addressOf: (projectId: string, composition?: ProjectPath) => string;
}

/** Pictures of a project's film as it is now. A scene alone is shown in the film's frame. */
export function createFilmPictures({ stills, signatureOf, addressOf }: FilmPicturesParts) {
  async function sizeOf({ dir }: Pick<ServedProject, 'dir'>, path: ProjectPath): Promise<Size | undefined> {
    for (const page of [FILM_PAGE, path]) {
      const html = await readInside(dir, page).catch(() => undefined);
      const facts = html && (await readPage('facts', html.toString('utf8')));
      if (facts) return { width: facts.width, height: facts.height };
    }
    return undefined;
  }

  return {
    sizeOf,
    /** Null where there is no film, or no such element at that moment. */
    async pictureOf({ project, path = FILM_PAGE, within = {}, ...request }: PictureRequest) {
      const [size, version] = await Promise.all([sizeOf(project, path), signatureOf(project.dir)]);
      if (!size) return null;
      const { width = size.width, height = size.height } = within;
      const scale = Math.min(1, width / size.width, height / size.height);
      const address = addressOf(project.id, path === FILM_PAGE ? undefined : path);
      return stills.still({ ...request, address, version, size, scale });
    },
  };
}

export type FilmPictures = ReturnType<typeof createFilmPictures>;
