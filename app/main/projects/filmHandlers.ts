import { readFolderManifest } from '@vantora/agent-runtime/projects/manifest.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { captionsBridge } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { ExampleFilm, filmsBridge } from '@vantora/studio-contracts/bridge/areas/films.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectService } from './projectService.ts';

type FilmHandlers = Handlers<typeof filmsBridge> & Pick<Handlers<typeof captionsBridge>, 'captions:layer'>;

/** The films that ship with the app, and what a film says of its captions. */
export function buildFilmHandlers(projects: ProjectService, resources: string): FilmHandlers {
  const folder = join(resources, 'films');
  const installing = new Map<string, ReturnType<ProjectService['present']>>();

  async function list(): Promise<ExampleFilm[]> {
    const [entries, records] = await Promise.all([readdir(folder, { withFileTypes: true }), projects.recents.read()]);
    const films = entries.filter((entry) => entry.isDirectory());
    const described = films.map(async ({ name: slug }): Promise<ExampleFilm> => {
      const { name } = await readFolderManifest(join(folder, slug));
      const isThere = records.some(({ film }) => film === slug);
      return { slug, name, state: installing.has(slug) ? 'installing' : isThere ? 'there' : 'offered' };
    });
    return Promise.all(described);
  }

  async function install(slug: string) {
    const film = (await list()).find((each) => each.slug === slug);
    if (!film) throw new Refusal('This film does not come with this version of Vantora.');
    const { path } = await projects.maker.create({ name: film.name, film: slug, source: 'film' });
    projects.posters.refresh(path);
    return projects.present(path);
  }

  return {
    'films:list': list,
    'films:install'(_event, slug) {
      if (!installing.has(slug))
        installing.set(
          slug,
          install(slug).finally(() => installing.delete(slug)),
        );
      return installing.get(slug)!;
    },
    /** A film that lies on this disk is there before anybody could stop it. */
    'films:cancel': () => false,

    async 'captions:layer'(_event, project, composition) {
      const page = new HtmlDocument(String(await readInside(await projects.open.check(project), 'index.html')));
      if (typeof composition !== 'string') throw new Error('captions:layer needs a composition file.');
      const hosts = page.querySelectorAll('[data-composition-src]');
      const host = hosts.find((element) => element.getAttribute('data-composition-src') === composition);
      const [style, src] = [host?.getAttribute('data-caption-style'), host?.getAttribute('data-caption-src')];
      return style && src ? { style, src } : null;
    },
  };
}
