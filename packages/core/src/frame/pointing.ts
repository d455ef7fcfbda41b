/*
 * Passes key presses and pointer presses on to the page around the frame as `key`, `pressed` and
 * `picked` messages. Commands heard from outside switch pick mode, which decides whether a press
 * also describes its target.
 */
import { hearCommands } from '../runtime/bridge.ts';
import type { Runtime } from '../runtime/runtime.ts';
import type { Geometry } from './geometry.ts';

interface Parts {
  page: Window;
  runtime: Runtime;
  geometry: Geometry;
  isEditingText: () => boolean;
}

/** Keys and presses that land in the frame belong to the page around it; in pick mode a press picks an element. */
export function tellPressesAndKeys({ page, runtime, geometry, isEditingText }: Parts) {
  let picking = false;
  hearCommands(page, ({ action }) => {
    if (action === 'enable-pick-mode' || action === 'disable-pick-mode') picking = action === 'enable-pick-mode';
  });

  const tellKey = (event: KeyboardEvent) => {
    const { key, code, shiftKey: shift, altKey: alt, ctrlKey: ctrl, metaKey: meta } = event;
    // Shift+Enter, and an Enter that confirms an input method's word, still belong to the text
    // being edited.
    const endsText = key === 'Escape' || (key === 'Enter' && !shift && !event.isComposing);
    if (isEditingText() && !endsText) return;
    runtime.post('key', { key, code, shift, alt, ctrl, meta });
  };
  page.addEventListener('keydown', tellKey, true);

  page.addEventListener(
    'pointerdown',
    ({ clientX, clientY, target }) => {
      // Positions are told from the composition's corner: a press at 120 with the corner at 20
      // becomes 100.
      const { left, top } = geometry.corner();
      runtime.post('pressed', { x: clientX - left, y: clientY - top });
      if (!picking || !(target instanceof Element)) return;
      const className = target.getAttribute('class');
      runtime.post('picked', {
        tagName: target.localName,
        ...(target.id && { id: target.id }),
        ...(className && { className }),
        boundingBox: geometry.boxOf(target),
      });
    },
    true,
  );
}
