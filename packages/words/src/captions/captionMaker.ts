import { layCaptions } from '@vantora/core/captions/layCaptions.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { CaptionsApplied } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { FileWrite, StepInfo, WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { basename } from 'node:path';
import { filmTexts } from '../edits/wordEdits.ts';
import type { CaptionParts } from './captionStyles.ts';

type Write = (project: Folder, info: StepInfo, files: FileWrite[]) => Promise<WriteAnswer>;

/** Puts what recordings say into the picture, or gives it another look: one step of the history for all of them. */
export function createCaptionMaker({ styles, saidIn, write }: CaptionParts & { write: Write }) {
  return async (project: Folder, styleId: string, recordings: readonly ProjectPath[]): Promise<CaptionsApplied> => {
    const style = await styles.style(styleId);
    const before = await filmTexts(project, (await readInside(project, FILM_PAGE)).toString('utf8'), {});
    const files: Record<ProjectPath, string | null> = {};
    let { html } = before;
    let refusal = 'Choose a recording to caption.';
    const made = { layers: 0, lines: 0 };
    for (const src of recordings) {
      const said = await saidIn(project, src);
      const known = Object.entries({ ...before.files, ...files }).filter(([, text]) => text !== null);
      const texts = { html, files: Object.fromEntries(known) as Record<ProjectPath, string> };
      const laid = said && layCaptions(texts, { ...said, src }, style);
      if (!laid) {
        refusal = said
          ? `The film plays no words of ${basename(src)}.`
          : `What is said in ${basename(src)} is not written down yet. Transcribe it first.`;
        continue;
      }
      ({ html } = laid);
      Object.assign(files, laid.files, Object.fromEntries(laid.removed.map((path) => [path, null])));
      made.layers += laid.layers;
      made.lines += laid.lines;
    }
    if (made.layers === 0) return { answer: refusal };

    const answer = await write(project, { label: `Captions: ${style.title}` }, [
      { path: FILM_PAGE, before: before.html, after: html },
      ...Object.entries(files).map(([path, after]) => ({ path, before: before.files[path] ?? null, after })),
    ]);
    if (!answer.ok) return { answer: `${answer.path} changed while the captions were made. Try again.` };
    return { applied: { title: style.title, ...made }, historyEntryId: answer.entryId };
  };
}
