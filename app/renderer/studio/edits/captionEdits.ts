/*
 * Lets a line of captions be typed over in the film. The typed markup becomes plain text, and the
 * edit's writer joins it with the transcript of the recording and the texts of the scenes before
 * it answers with the new page. Missing words or captions that no longer match end in a `Refusal`,
 * and nothing is written.
 */
import { retypeCaption } from '@vantora/core/captions/retypeCaption.ts';
import { CAPTION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { filesOfFilm } from '../saves/filmFiles.ts';
import type { EditParts } from './editParts.ts';
import { editOfLayers } from './layerSteps.ts';

interface CaptionEdits {
  /** Other words in the line of captions that is shown at a time. */
  retypeCaption(of: DomEditSelection, html: string, time: Seconds): Saved;
}

export function createCaptionEdits({
  edit,
  read,
  projectPath,
}: Pick<EditParts, 'edit' | 'read' | 'projectPath'>): CaptionEdits {
  return {
    async retypeCaption(of, inner, time) {
      // A line break becomes a space, or `one<br>two` would be read as the single word `onetwo`.
      // Markup without any text gives an empty string.
      const typed = parseHtmlFragment(`<p>${inner.replaceAll(/<br\b[^>]*>/g, ' ')}</p>`)[0]?.textContent ?? '';
      const recording = of.dataAttributes[CAPTION_ATTRIBUTES.recording.slice('data-'.length)]!;
      const write = async (html: string) => {
        const known = await desktop.transcripts.words(projectPath, recording);
        if (!known) throw new Refusal('What is said here is not written down any more. Transcribe it first.');
        // The page itself is left out because its text comes in as `html`, as the edit has it.
        const scenes = [...(await filesOfFilm(FILM_PAGE, read))].filter((path) => path !== FILM_PAGE);
        const files = Object.fromEntries(
          await Promise.all(scenes.map(async (path) => [path, await read(path)] as const)),
        );
        const line = { recording, scene: of.compositionSrc ?? '', time };
        const retyped = retypeCaption({ html, files }, known.words, line, typed);
        if (retyped === null) throw new Refusal('These captions have changed meanwhile. Apply their style again.');
        return retyped;
      };
      // The layer step does not change anything itself: its writer is replaced by `files` below,
      // and the rest of the step, such as its label, is kept.
      return edit({
        ...editOfLayers(`Retype ${of.label}`, [of], (html) => html),
        files: new Map([[FILM_PAGE, write]]),
      });
    },
  };
}
