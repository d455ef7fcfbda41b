/** A font of the catalogue, with what draws its sample before it is installed. */
export interface CatalogueFont {
  family: string;
  /** The face its preview is loaded under. */
  face: string;
}

export interface FontChoice {
  name: string;
  /** The face the row is drawn in. */
  face: string;
  /** Picking it has to fetch it first. */
  download: boolean;
  font?: CatalogueFont;
  /** The brand whose font it is. */
  note?: string;
}

/** A text is a heading. */
export type FontRow = string | FontChoice;

export interface FontLists {
  project: readonly string[];
  /** The fonts of the project's brand. */
  brand?: { name: string; fonts: readonly string[] } | undefined;
  /** On this computer alone: a copy comes into the project. */
  computer?: readonly string[] | undefined;
  maker: readonly string[];
  google: readonly CatalogueFont[];
  googleLoading: boolean;
  search: string;
}

export function fontPickerRows(lists: FontLists): FontRow[] {
  const { project, brand, computer = [], maker, google, googleLoading, search } = lists;
  const wanted = search.trim().toLowerCase();
  const ofBrand = (brand?.fonts ?? []).filter((name) => name.toLowerCase().includes(wanted));
  const choices = (families: readonly string[], download: boolean) =>
    families.map((name) => ({ name, face: name, download }));
  const own = choices(project, false).map((choice) =>
    brand && ofBrand.includes(choice.name) ? { ...choice, note: brand.name } : choice,
  );
  const more = ofBrand.filter((name) => !project.includes(name));
  const nothing = !googleLoading && [project, more, computer, maker, google].every(({ length }) => length === 0);
  return [
    ...(own.length ? ['In this project', ...own] : []),
    ...(brand && more.length ? [brand.name, ...choices(more, true)] : []),
    ...(computer.length ? ['On this computer', ...choices(computer, true)] : []),
    ...(maker.length ? ['Zentrik', ...choices(maker, true)] : []),
    ...(google.length || googleLoading ? ['Google Fonts'] : []),
    ...(googleLoading ? ['Loading…'] : []),
    ...google.map((font) => ({ name: font.family, face: font.face, download: true, font })),
    ...(nothing ? [`No font called “${search.trim()}”`] : []),
  ];
}
