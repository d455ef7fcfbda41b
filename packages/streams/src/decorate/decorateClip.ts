/*
 * Gives the project of a cut clip its words. It finds the recording that the film plays, gets what
 * is said in it, has that captioned, asks an agent for a hook and a punchline, and lays both over
 * the film. Failed captions are noted and passed over, while a failure to read the film, get the
 * words or write the pages reaches the caller. An abort seen along the way ends it before the
 * overlay is written.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { fileOfAddress } from '@vantora/core/references/projectPaths.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Decoration, DecorationRequest } from '../clips/makeClip.ts';
import { type AskAgent, defaultCaption, writeHook } from './hook.ts';
import { layOverlay } from './layOverlay.ts';

interface DecorationParts {
  /** What is said in a recording of a project, in order. */
  wordsOf: (project: Folder, recording: ProjectPath, signal: AbortSignal) => Promise<readonly { text: string }[]>;
  /** Puts them into the picture as they are spoken. */
  caption: (project: Folder, recording: ProjectPath) => Promise<unknown>;
  ask: (project: Folder) => AskAgent;
  /** The person has made none of it by hand: no step of theirs. */
  amend: (project: Folder, paths: ProjectPath[], write: () => Promise<unknown>) => Promise<unknown>;
  fontsFolder: string;
}

/**
 * Stands for an aborted run and for a clip in which nobody speaks; the latter still goes on to a
 * default caption.
 */
const nothing: Decoration = { hook: null, punchline: null };

/** Gives a clip its words: a hook over its first seconds, and a punchline at its height. */
export function createDecorator({ amend, ask, caption: captionWords, fontsFolder, wordsOf }: DecorationParts) {
  return async (project: Folder, request: DecorationRequest, signal: AbortSignal): Promise<Decoration> => {
    const { channel, index, overlay, plan, why } = request;
    // Read afresh each time: the captions are put into the film between the two reads, and an
    // overlay laid on the first text would wipe them out.
    const readFilm = async () => String(await readInside(project, FILM_PAGE));
    const recording = recordingOf(await readFilm());
    const words = await wordsOf(project, recording, signal);
    const said = words
      .map(({ text }) => text)
      .join(' ')
      .trim();
    if (signal.aborted) return nothing;
    // A clip without captions is still worth its hook, so a failure here does not stop the rest.
    if (said)
      await captionWords(project, recording).catch((failure: unknown) => noteError(failure, 'streamClipsCaptions'));
    const written = said ? await writeHook({ ask: ask(project), said, why, channel, signal }) : nothing;
    if (signal.aborted) return nothing;

    // From here on there is a hook in any case. The picture shows it in capitals, the caller gets
    // it as it was written.
    const caption = written.hook ?? defaultCaption(index, channel);
    // The punchline comes with the peak and stays through the freeze and up to a second more.
    const { holdEnd: to, peakOut: from } = plan;
    const { fonts, pages } = layOverlay(await readFilm(), {
      ...{ choice: overlay, clipIndex: index, camH: plan.camH, channel, caption: caption.toUpperCase() },
      punchline: written.punchline === null ? null : { text: written.punchline, from, to },
    });
    const [film, ...others] = pages;
    // The paths of pages and fonts are named before anything is written, so that `amend` knows
    // each file that its callback touches.
    await amend(
      project,
      [...pages, ...fonts].map(({ path }) => path),
      async () => {
        for (const { file, path } of fonts) await writeInside(project, path, await readFile(join(fontsFolder, file)));
        // The film's page last: it never names one that is not there.
        for (const { path, text } of [...others, film!]) await writeInside(project, path, text);
      },
    );
    return { hook: caption, punchline: written.punchline };
  };
}

/**
 * Takes the first video or audio with a `src` directly under the composition's root; deeper ones
 * are not looked at. Addresses are resolved with an empty folder, and a film that plays nothing is
 * an error.
 */
function recordingOf(html: string): ProjectPath {
  const root = parseComposition(html).querySelector(`[${ATTRIBUTE.compositionId}]`);
  const media = root?.children.find((one) => ['video', 'audio'].includes(one.localName) && one.getAttribute('src'));
  const path = media && fileOfAddress(media.getAttribute('src')!, { folder: '' })?.path;
  if (!path) throw new Error('The stream clip project plays no recording.');
  return path;
}
