/*
 * Joins what is known of the chosen element into one text and puts it on the clipboard: its tag,
 * its page, its animations, the film's time and its clip on the timeline. The store, the page and
 * the player are each asked at the moment of the call. The person gets a notice whether the copy
 * worked or not.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { copyText } from '../frame/copyText.ts';
import { fileOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { describeElementContext } from '../studio/layers/elementContext.ts';
import { buildElementEditRequest, describeMoment, textFieldMarkup } from '../studio/layers/elementRequest.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** What is chosen on the picture, as a text for an agent that runs outside the app. The person adds what should change. */
export async function copyRequest(
  selection: DomEditSelection,
  { edits, player, picture, animation }: Film,
): Promise<void> {
  const { elements } = useStudio.getState();
  // An id has to be there to match, so two missing ids do not pass for the same element.
  const clip = elements.find(
    ({ domId, vnaId }) => (vnaId && vnaId === selection.vnaId) || (domId && domId === selection.id),
  );
  // The shallow clone leaves the children out. Without an element the pattern runs on an empty
  // text, and the snippet is left out.
  const tag = /^<[^>]*>/.exec((selection.element?.cloneNode(false) as Element | undefined)?.outerHTML ?? '')?.[0];
  const texts = selection.textFields.filter(({ source }) => source !== 'self').map(textFieldMarkup);
  // Either read may fail without stopping the copy.
  const [html, animations] = await Promise.all([
    picture.read(fileOf(selection)).catch(() => ''),
    animation.read(selection).catch(() => []),
  ]);
  const time = player.playhead.time();
  const played =
    clip &&
    `Timeline: ${clip.start.toFixed(2)} to ${(clip.start + clip.duration).toFixed(2)} s, track ${clip.authoredTrack}`;
  const copied = await copyText(
    buildElementEditRequest({
      selection,
      time,
      context: describeElementContext(selection, html, animations),
      ...(tag && { tagSnippet: `${tag}${texts.join('')}</${selection.tagName}>` }),
      timeline: [played ?? [], describeMoment(elements, time, player.store.getState().size)].flat().join('\n'),
    }),
  );
  edits.onNotice(copied ? 'Copied. Paste it to your agent, and say what should change.' : 'Could not copy.');
}
