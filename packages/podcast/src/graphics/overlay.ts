import type { Graphic, GraphicsList } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { records } from '../projectPaths.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { drawCut, filmFactsOf } from './draw/drawCut.ts';
import { graphicsPagePath, withGraphicsHost, withoutGraphicsHost } from './draw/graphicsPage.ts';
import type { GraphicsParts } from './graphicsParts.ts';
import type { Placed } from './cutWords.ts';
import { createCutFrames } from './look/cutFrames.ts';
import { fontRules, kitFonts } from './look/fontRules.ts';
import { type FootageProfile, measureFootage, readProfile } from './look/footageProfile.ts';
import { lookOf } from './look/lookOf.ts';
import { readableAccent } from './look/palette.ts';
import type { Cut } from './readCut.ts';

type OverlayParts = Pick<GraphicsParts, 'faces' | 'kitOf' | 'knowsFont' | 'catalog'>;

const framesOf = (project: Folder, cut: Pick<Cut, 'rows'>, html: string, { faces }: Pick<GraphicsParts, 'faces'>) =>
  createCutFrames(project, cut, { film: filmFactsOf(html), lookAt: faces.lookAt });

/** By the rows of a cut: agents read its graphics before they write some, and only then is the profile kept. */
const measured = new WeakMap<Cut['rows'], Promise<FootageProfile>>();

/** The footage's profile, measured where there is none; or why that does not work. */
export async function profileOf(
  project: Folder,
  cut: Cut,
  html: string,
  parts: Pick<GraphicsParts, 'faces'>,
): Promise<{ profile?: FootageProfile; isNew?: true; note?: string }> {
  const known = await readProfile(project);
  if (known) return { profile: known };
  try {
    const measuring = measured.get(cut.rows) ?? measureFootage(cut, framesOf(project, cut, html, parts));
    measured.set(cut.rows, measuring);
    return { profile: await measuring, isNew: true };
  } catch (failure) {
    measured.delete(cut.rows);
    return { note: `The footage could not be read for its look (${(failure as Error).message}).` };
  }
}

/** The brand's look and the footage's; what was drawn last while nobody can tell the brand. */
export async function lookFor(
  project: Folder,
  { accent, look: before }: Pick<GraphicsList, 'accent' | 'look'>,
  profile: FootageProfile | undefined,
  { kitOf }: Pick<GraphicsParts, 'kitOf'>,
): Promise<NonNullable<GraphicsList['look']>> {
  const kit = await kitOf(project).catch((failure: unknown) => {
    noteError(failure, 'graphicsKit');
    return undefined;
  });
  if (kit === undefined && before)
    return { ...before, accent: accent === undefined ? before.accent : readableAccent(accent, before.panel) };
  return { ...lookOf(profile?.palette ?? null, { kit, accent }), fonts: await kitFonts(project, kit ?? null) };
}

export interface Overlay {
  /** The film, with or without its graphics; also one that somebody has changed meanwhile. */
  over: (html: string) => string;
  /** Texts to write beside it; null: the file goes. */
  files: Record<ProjectPath, string | null>;
  /** Items of the catalogue that the project lacks. */
  items: string[];
  drawn: Placed[];
  dropped: Graphic[];
  look: NonNullable<GraphicsList['look']>;
  register: string | undefined;
  notes: string[];
}

/** Everything that a film needs to show its graphics; nothing is written yet. */
export async function overlayFor(
  project: Folder,
  list: GraphicsList,
  { cut, html }: { cut: Cut; html: string },
  parts: OverlayParts,
): Promise<Overlay> {
  const { isNew, note, profile } = await profileOf(project, cut, html, parts);
  const { fonts: files, ...look } = await lookFor(project, list, profile, parts);
  const register = list.register ?? profile?.register;
  const problems: string[] = [];
  const fonts = await fontRules(look, files, { isKnown: parts.knowsFont, problems });
  const items = new Map((await parts.catalog().catch(() => [])).map((item) => [item.item, item]));
  const { drawn, dropped, page } = await drawCut(project, list, cut, {
    ...{ film: filmFactsOf(html), frames: framesOf(project, cut, html, parts), look, fonts, register },
    itemOf: (name) => items.get(name),
  });
  const used = [...new Set(drawn.flatMap(({ graphic }) => graphic.source.catalog?.item ?? []))];
  return {
    ...{ drawn, dropped, look: { ...look, fonts: files }, register, notes: [...(note ? [note] : []), ...problems] },
    over: (film) => (drawn.length ? withGraphicsHost(film) : withoutGraphicsHost(film)),
    files: {
      ...(isNew && { [records.footage]: jsonText(profile) }),
      [graphicsPagePath]: drawn.length ? page : null,
    },
    items: used.filter((item) => !existsSync(join(project, items.get(item)!.file))),
  };
}
