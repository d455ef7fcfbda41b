import type { ProjectPath, Folder } from '@vantora/studio-contracts/units.ts';
import { withoutStaleBlends } from '@vantora/core/facts/blends.ts';
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import type { WordEditAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import type { AskWordWork } from '../edits/wordWork.ts';
import type { CaptionParts } from './captionStyles.ts';
import type { CaptionedRecording } from './refitAll.ts';

type Edited = Exclude<WordEditAnswer, { refused: string }>;

export type FollowCaptions = <Edit extends Edited>(project: Folder, before: FilmTexts, edit: Edit) => Promise<Edit>;

/**
 * After an edit of the film by its words, its captions say what is still said, when it is said, and blends whose cut is gone
 * are gone as well.
 */
export const createCaptionsFollow =
  ({ styles, saidIn, ask }: CaptionParts & { ask: AskWordWork }): FollowCaptions =>
  async (project, before, edited) => {
    const edit = { ...edited, html: withoutStaleBlends(edited.html) };
    if (!edit.html.includes('data-caption-src')) return edit;
    const captioned: CaptionedRecording[] = [];
    for (const { src, seats, style } of await ask('captioned', edit.html)) {
      const said = await saidIn(project, src).catch(() => undefined);
      captioned.push({ src, seats, said, look: await styles.descriptorOf(style) });
    }
    const texts = { html: edit.html, files: { ...before.files, ...edit.files } };
    const { html, files, failed } = await ask('refit', { texts, captioned });
    const was = Object.fromEntries(Object.keys(files).map((path) => [path, before.files[path]!]));
    return {
      ...edit,
      html,
      files: { ...edit.files, ...files },
      was: { ...was, ...edit.was },
      told: [...(edit.told ?? []), ...failed.map(notFollowed)],
    };
  };

const notFollowed = (src: ProjectPath) =>
  `The captions of ${src.split('/').at(-1)} could not follow. Apply their style again.`;
