/*
 * Changes the running page on request: it edits an element, lifts one into sight, flashes some for
 * a moment, or puts members into an audio group. Edits and groupings answer with the former
 * values, which a caller needs to take them back. A lift is undone through the token it returned,
 * and a flash by its own timer.
 */
import { selectorInPage } from '../contract/idSelector.ts';
import { AUDIO_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { realTime } from '../runtime/realTime.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { FAINTEST } from './geometry.ts';
import type { Handles } from './handles.ts';
import { readInline, writeInline } from './inlineStyle.ts';
import type { Answers } from './reading.ts';
import { holdStyles } from './styleHold.ts';

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
}

/** Above whatever a film may use. */
const LIFTED = '2147483000';

const [FLASH, FLASH_STYLES, FLASH_LENGTH] = ['__vna-flash', '__vna-flash-styles', '--vna-flash-duration'];
/** It stands still: the runtime would hold an animation at the film's time. */
const FLASH_LOOK = 'outline: 4px solid #3ce6ac !important; outline-offset: 4px !important';

/** Changes that last until the page is loaded again, or until they are taken back. Nothing here writes a file. */
export function editingRequests({ page, runtime, handles }: Parts) {
  const lifted = new Map<string, () => void>();
  let lifts = 0;

  return {
    'edit-element'({ handle, styles = [], attributes = [], html }) {
      const element = handles.element(handle);
      if (!element) return { applied: false, before: {} };
      // In the form of a request, so that sending it back restores the element.
      const before = {
        styles: readInline(
          element,
          styles.map(([name]) => name),
        ),
        attributes: attributes.map(([name]) => [name, element.getAttribute(name)]),
        ...(html !== undefined && { html: element.innerHTML }),
      };
      // The old values had to be read before this first write, or the answer would hold the new
      // ones.
      writeInline(element, styles);
      for (const [name, value] of attributes) {
        if (value === null) element.removeAttribute(name);
        else element.setAttribute(name, value);
      }
      if (html !== undefined) element.innerHTML = html;
      // A new time comes twice: ahead of the file's text, and with it.
      const isNew = attributes.some(([, value], at) => value !== before.attributes[at]![1]);
      // Attributes are compared with their old values by position: sending `2` where `2` already
      // stands causes no redraw. Nor does a change of styles alone.
      if (isNew || html !== undefined) runtime.redraw();
      return { applied: true, before };
    },

    reveal(handle) {
      const element = handles.element(handle);
      if (!element) return null;
      // Taken out before anything is written, because a computed style is live and would then show
      // the lifted look.
      const { opacity, position } = getComputedStyle(element);
      const hold = holdStyles(element, ['z-index', 'position', 'visibility', 'opacity']);
      // Opacity is raised only where the element is too faint, and position is changed only where
      // it is static, since z-index usually has no effect there. All four properties are held in
      // either case.
      hold.write([
        ['z-index', LIFTED],
        ['visibility', 'visible !important'],
        ...(Number(opacity) <= FAINTEST ? [['opacity', '1'] as [string, string]] : []),
        ...(position === 'static' ? [['position', 'relative'] as [string, string]] : []),
      ]);
      // The count only grows, so no token is given out twice while these requests live.
      lifts += 1;
      const token = `lift-${lifts}`;
      lifted.set(token, hold.release);
      return { token };
    },
    release(token) {
      // An unknown token, or one already released, does nothing. Deleting it keeps a second call
      // from releasing the same hold again.
      lifted.get(token)?.();
      lifted.delete(token);
      return true as const;
    },

    flash(selectors, milliseconds) {
      if (!page.getElementById(FLASH_STYLES))
        page.head.append(
          Object.assign(page.createElement('style'), { id: FLASH_STYLES, textContent: `.${FLASH} { ${FLASH_LOOK} }` }),
        );
      for (const selector of selectors) {
        // Each selector has its own try: a malformed one makes querySelectorAll throw and is
        // logged, and the others still flash.
        try {
          for (const element of page.querySelectorAll<HTMLElement>(selectorInPage(selector)))
            flashFor(element, milliseconds);
        } catch (failure) {
          console.warn('[bridge.flashElements.querySelector]', failure);
        }
      }
      return true as const;
    },

    'assign-audio-group'({ members, element }) {
      let changed = false;
      if (element) {
        const group = page.querySelector(`${AUDIO_GROUP_TAG}#${CSS.escape(element.id)}`);
        // A group that is wanted but missing, or there but unwanted, is a change. Otherwise the
        // members below decide.
        changed = Boolean(group) !== element.present;
        if (!element.present) group?.remove();
        else {
          const made = group ?? Object.assign(page.createElement(AUDIO_GROUP_TAG), { id: element.id, hidden: true });
          if (element.label === null) made.removeAttribute(names.label);
          else made.setAttribute(names.label, element.label);
          // Only a new group is put in; one that was found keeps its place in the page.
          if (!group) runtime.stage.root()?.prepend(made);
        }
      }
      // The answers keep the order of the members. Null stands for no group, and also for a handle
      // without an element.
      const previous = members.map(({ handle, group }) => {
        const member = handles.element(handle);
        const before = member?.getAttribute(names.audioGroup) ?? null;
        changed ||= before !== group;
        if (group === null) member?.removeAttribute(names.audioGroup);
        else member?.setAttribute(names.audioGroup, group);
        return before;
      });
      runtime.redraw();
      return { previous, changed };
    },
  } satisfies Partial<Answers>;
}

function flashFor(element: HTMLElement, milliseconds: number): void {
  // Taking away the last class or property can leave an empty attribute behind. One that was
  // missing before is therefore removed again, but only if it is empty, so that anything written
  // to it during the flash stays.
  const lacked = ['class', 'style'].filter((name) => !element.hasAttribute(name));
  element.classList.add(FLASH);
  element.style.setProperty(FLASH_LENGTH, `${milliseconds}ms`);
  realTime.setTimeout(() => {
    element.classList.remove(FLASH);
    element.style.removeProperty(FLASH_LENGTH);
    for (const name of lacked) if (element.getAttribute(name) === '') element.removeAttribute(name);
  }, milliseconds);
}
