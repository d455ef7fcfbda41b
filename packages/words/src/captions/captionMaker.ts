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

/** Puts a recording's words into the picture, or gives them another look: one step of the history. */
export function createCaptionMaker({ styles, saidIn, write }: CaptionParts & { write: Write }) {
  return async (project: Folder, styleId: string, src: ProjectPath): Promise<CaptionsApplied> => {
    const style = await styles.style(styleId);
    const said = await saidIn(project, src);
    if (!said) return { answer: `What is said in ${basename(src)} is not written down yet. Transcribe it first.` };
    const html = (await readInside(project, FILM_PAGE)).toString('utf8');
    const texts = await filmTexts(project, html, {});
    const laid = layCaptions(texts, { ...said, src }, style);
    if (!laid) return { answer: `The film plays no words of ${basename(src)}.` };

    const before = (path: ProjectPath) => texts.files[path] ?? null;
    const answer = await write(project, { label: `Captions: ${style.title}` }, [
      { path: FILM_PAGE, before: html, after: laid.html },
      ...Object.entries(laid.files).map(([path, after]) => ({ path, before: before(path), after })),
      ...laid.removed.map((path) => ({ path, before: before(path), after: null })),
    ]);
    if (!answer.ok) return { answer: `${answer.path} changed while the captions were made. Try again.` };
    const { layers, lines } = laid;
    return { applied: { title: style.title, layers, lines }, historyEntryId: answer.entryId };
  };
}
