/*
 * Sends the element chosen on the stage to the project's selection address, and null when nothing
 * is chosen. Two subscriptions drive it: one follows the selection, the other clears it when the
 * film's version changes. `describe` turns a selection into plain data with the address of a
 * still. The caller must run the returned function when the film is left.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Film } from '../studio/film.ts';
import { beginningOf } from '../studio/preview/beginningOf.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Tells the app what the person has chosen, so that an agent who is asked about "this" can look it up. */
export function publishSelection({ id, player, store }: Film): () => void {
  const address = projectAddress(id, 'selection');
  let sending = new AbortController();

  function send(selection: object | null) {
    // Only the newest selection matters, so a request still under way is dropped.
    sending.abort();
    sending = new AbortController();
    fetch(address, {
      method: 'PUT',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ selection }),
      signal: sending.signal,
    }).catch((failure: unknown) => {
      // An aborted fetch rejects with a DOMException, which is expected here; a lost connection
      // gives a TypeError and is logged.
      if (!(failure instanceof DOMException)) console.warn('[selection]', failure);
    });
  }

  const stop = useStudio.subscribe(({ stageSelection }, before) => {
    // The store also reports changes that have nothing to do with the selection.
    if (stageSelection === before.stageSelection) return;
    send(stageSelection && describe(id, stageSelection, player.playhead.time()));
  });
  // While the film is loaded anew nobody knows what is chosen; it is told again when it has been found there.
  const stopLoads = store.subscribe((now, before) => {
    if (now.version !== before.version && useStudio.getState().stageSelection) send(null);
  });
  // Unsubscribes first, so that no later change can follow the closing null.
  return () => {
    stopLoads();
    stop();
    send(null);
  };
}

function describe(projectId: string, selection: DomEditSelection, time: number) {
  // `element` is set aside because a page element cannot travel as JSON.
  const {
    id,
    vnaId,
    selector,
    selectorIndex,
    sourceFile = FILM_PAGE,
    boundingBox,
    element: _element,
    ...rest
  } = selection;
  const currentTime = roundForSource(time);
  // The still is timed from the beginning of its source file: with the playhead at 12.5 and a
  // beginning of 10, `t` is 2.5. It never falls below 0.
  const still = {
    t: roundForSource(Math.max(0, time - beginningOf(sourceFile, time, useStudio.getState().elements))),
    format: 'png',
    output: 'source',
    ...(selector && { selector }),
    ...(selectorIndex !== undefined && { selectorIndex }),
  };
  // Fields are picked by name, so a new one in the selection is not sent until it is added here.
  const { label, tagName, textContent, dataAttributes, inlineStyles, computedStyles, textFields, capabilities } = rest;
  const { x, y, width, height } = boundingBox;
  return {
    schemaVersion: 1,
    projectId,
    compositionPath: selection.compositionPath ?? sourceFile,
    sourceFile,
    currentTime,
    target: { id, vnaId, selector, selectorIndex },
    label,
    tagName,
    boundingBox: { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) },
    textContent,
    dataAttributes,
    inlineStyles,
    computedStyles,
    textFields: textFields.map(({ key, label: name, value, tagName: tag, source }) => ({
      key,
      label: name,
      value,
      tagName: tag,
      source,
    })),
    capabilities,
    thumbnailUrl: projectAddress(projectId, 'thumbnail', sourceFile, still),
  };
}
