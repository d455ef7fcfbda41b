import type { CatalogueFont } from '@vantora/kit/fonts/fontPickerRows.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { useCallback, useMemo, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { fontFacesOf } from '../studio/layers/textStyle.ts';
import { pathFrom } from '../studio/saves/filmFiles.ts';

interface Lists {
  project: readonly string[];
  computer: readonly string[];
  maker: readonly string[];
  google: readonly CatalogueFont[];
}

/** The app's own page has the film's typefaces only to draw their names in. */
const faces = new Set<string>();
const sampled = new Set<string>();

export async function showFace(face: string, source: string | null | undefined) {
  // One that is called as the app's own would change the app.
  const isOwn = [...document.fonts].some(({ family }) => family.replaceAll(/["']/g, '') === face);
  if (!source || isOwn || faces.has(face)) return;
  faces.add(face);
  document.fonts.add(await new FontFace(face, `url(${JSON.stringify(source)})`).load());
}
const warn = (failure: unknown) => console.warn('[fonts]', failure);

/** The catalogue is the same for all films. */
let catalogue: Promise<CatalogueFont[]> | undefined;
function readCatalogue() {
  catalogue ??= fetch('/api/fonts/google')
    .then((answer) => answer.json() as Promise<{ fonts: { family: string }[] }>)
    .then(({ fonts }) => fonts.map(({ family }) => ({ family, face: `Sample of ${family}` })));
  catalogue.catch(() => (catalogue = undefined));
  return catalogue;
}

/** Every computer has them, or one that looks the same: they need no copy. */
export const isEverywhere = (family: string) =>
  /^(?:arial|courier new|georgia|helvetica|times new roman|trebuchet ms|verdana)$/i.test(family);

/** The same for all films, until the next start. */
let installed: Promise<string[]> | undefined;
function readInstalled() {
  installed ??= fetch('/api/fonts')
    .then((answer) => answer.json() as Promise<{ fonts: { family: string }[] }>)
    .then(({ fonts }) => fonts.map(({ family }) => family));
  installed.catch(() => (installed = undefined));
  return installed;
}

/** What the font list offers; `read` when it opens. */
export function useFonts() {
  const { id, picture } = useFilm();
  const fileAddress = useFileAddress(id);
  const [search, setSearch] = useState('');
  const [lists, setLists] = useState<Partial<Lists>>({});

  const read = useCallback(async () => {
    const add = (some: Partial<Lists>) => setLists((now) => ({ ...now, ...some }));
    readCatalogue().then((google) => add({ google }), warn);
    readInstalled().then((computer) => add({ computer }), warn);
    desktop.fonts.zentrik().then((maker) => add({ maker }), warn);
    const own = fontFacesOf(await picture.read(FILM_PAGE));
    add({ project: [...new Set(own.map(({ family }) => family))].toSorted() });
    for (const { address, family } of own)
      if (address) void showFace(family, fileAddress(pathFrom(FILM_PAGE, address))).catch(warn);
  }, [fileAddress, picture]);

  const wanted = search.trim().toLowerCase();
  const found = useMemo(() => {
    const matches = (name: string) => name.toLowerCase().includes(wanted);
    const { google = [], maker = [], project = [], computer = [] } = lists;
    const nearer = new Set([...project, ...computer, ...maker]);
    return {
      project: project.filter(matches),
      computer: computer.filter((name) => matches(name) && !project.includes(name)),
      maker: maker.filter((name) => matches(name) && !project.includes(name) && !computer.includes(name)),
      google: google.filter(({ family }) => matches(family) && !nearer.has(family)),
      googleLoading: lists.google === undefined,
    };
  }, [lists, wanted]);

  const loadPreview = useCallback(({ face, family }: CatalogueFont) => {
    // Without a network none comes, and the list asks for each row that it draws.
    if (sampled.has(face)) return;
    sampled.add(face);
    desktop.fonts
      .preview(family)
      .then((source) => showFace(face, source))
      .catch(warn);
  }, []);
  const isOnComputer = (name: string) => lists.computer?.includes(name) === true;
  return { ...found, search, onSearch: setSearch, read, loadPreview, isOnComputer };
}
