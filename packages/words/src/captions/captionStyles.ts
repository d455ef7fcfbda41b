/** The looks that captions can have. Those of the app are there without a network. */
import { builtInCharacters } from '@vantora/core/build/builtInFonts.ts';
import type { CaptionDescriptor } from '@vantora/core/captions/captionLayers.ts';
import type { SaidRecording } from '@vantora/core/captions/layCaptions.ts';
import { familyKey } from '@vantora/core/fonts/families.ts';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { CaptionData } from '@vantora/studio-contracts/words/captionData.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** An entry of `looks.json`: `css` is what sets the look apart on the page that all share. */
export interface ShippedLook extends CaptionDescriptor {
  id: string;
  title: string;
  description: string;
  tags: string[];
  baseline: { primary: string; highlight: string; font: { fontFamily: string } };
  css: string[];
}

export interface CaptionStyle extends CaptionDescriptor {
  id: string;
  title: string;
  /** The page that draws it. */
  template: string;
}

export interface CaptionParts {
  styles: ReturnType<typeof createCaptionStyles>;
  /** Nothing where nobody has written down what is said. */
  saidIn: (project: Folder, recording: ProjectPath) => Promise<Omit<SaidRecording, 'src'> | undefined>;
}

/** The looks of websites that the person has named. */
interface WebsiteLooks {
  looks: () => Promise<ShippedLook[]>;
  /** Also of one that only the film knows. */
  descriptorOf: (id: string) => CaptionDescriptor | undefined;
}

/** Many looks have one colour for all words; it is whichever was chosen. */
function inColors(css: string, own: ShippedLook['baseline'], { text, highlight }: NonNullable<CaptionData['colors']>) {
  const [primary, said] = [own.primary, own.highlight].map((color) => color.toLowerCase());
  const colors = new Map([
    [said, highlight],
    [primary, text ?? (primary === said ? highlight : undefined)],
  ]);
  return css.replaceAll(/#[\da-f]{6}\b/gi, (color) => colors.get(color.toLowerCase()) ?? color);
}

export function createCaptionStyles(folder: string, websites: WebsiteLooks) {
  const shipped = async (): Promise<ShippedLook[]> => JSON.parse(await readFile(join(folder, 'looks.json'), 'utf8'));
  const looks = async () => (await Promise.all([websites.looks(), shipped()])).flat();
  const find = async (id: string) => (await looks()).find((look) => look.id === id);

  return {
    /** For the pages. */
    list: async (): Promise<CaptionLook[]> =>
      Promise.all(
        (await looks()).map(async ({ id, title, description, tags, facets = {}, baseline }) => {
          const picture = await unlessMissing(readFile(join(folder, 'pictures', `${id}.webp`)));
          const font = baseline.font.fontFamily;
          const characters = await builtInCharacters(familyKey(font));
          return {
            id,
            title,
            looks: description,
            tags,
            facets: { ...facets },
            own: { text: baseline.primary, highlight: baseline.highlight, font, ...(characters && { characters }) },
            picture: picture ? `data:image/webp;base64,${picture.toString('base64')}` : null,
          };
        }),
      ),

    /** Nothing for a look that this version of the app does not have. */
    descriptorOf: async (id: string): Promise<CaptionDescriptor | undefined> =>
      (await find(id)) ?? websites.descriptorOf(id),

    /** The fonts of the app's own looks. */
    families: async () => (await shipped()).map(({ baseline }) => baseline.font.fontFamily),

    /** `colors`: in place of the look's own. */
    async style(id: string, colors: CaptionData['colors'] = {}): Promise<CaptionStyle> {
      const look = await find(id);
      if (!look) throw new Refusal('This version of Vantora does not have that caption style.');
      const page = await readFile(join(folder, 'page.html'), 'utf8');
      const css = inColors(look.css.join('\n      '), look.baseline, colors);
      return { ...look, template: page.replace('LOOK', () => css) };
    },
  };
}
