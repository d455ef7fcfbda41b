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
}

/** A text is a heading. */
export type FontRow = string | FontChoice;

export interface FontLists {
  project: readonly string[];
  /** On this computer alone: a copy comes into the project. */
  computer?: readonly string[] | undefined;
  maker: readonly string[];
  google: readonly CatalogueFont[];
  googleLoading: boolean;
  search: string;
}

export function fontPickerRows({ project, computer = [], maker, google, googleLoading, search }: FontLists): FontRow[] {
  const choices = (families: readonly string[], download: boolean) =>
    families.map((name) => ({ name, face: name, download }));
  const nothing = !googleLoading && !project.length && !computer.length && !maker.length && !google.length;
  return [
    ...(project.length ? ['In this project', ...choices(project, false)] : []),
    ...(computer.length ? ['On this computer', ...choices(computer, true)] : []),
    ...(maker.length ? ['Zentrik', ...choices(maker, true)] : []),
    ...(google.length || googleLoading ? ['Google Fonts'] : []),
    ...(googleLoading ? ['Loading…'] : []),
    ...google.map((font) => ({ name: font.family, face: font.face, download: true, font })),
    ...(nothing ? [`No font called “${search.trim()}”`] : []),
  ];
}
