import { applyGsapMutation, type GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { patchElements, removeElements } from '@vantora/core/source/patchElement.ts';
import { editTimelineScript, ensurePathPlugin, ensureTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { ClipTimingChange } from '@vantora/core/timing/clipTiming.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** A change of a composition's text. Whatever it does not concern keeps its bytes. */
export type SessionOperation =
  /** Styles, attributes, words and times of elements; a null value removes. */
  | { type: 'change-elements'; changes: readonly ElementChange[] }
  /** With the tweens that moved nothing else. */
  | { type: 'remove-elements'; targets: readonly PatchTarget[] }
  /** A page that has no timeline gets one. */
  | { type: 'change-animations'; mutations: readonly GsapMutation[] };

export interface ElementChange {
  target: PatchTarget & { label?: string };
  operations: readonly DomEditChange[];
  timing?: ClipTimingChange;
}

export function applyOperation(html: string, operation: SessionOperation): string {
  switch (operation.type) {
    case 'change-elements': {
      if (operation.changes.length === 0) return html;
      const patches = operation.changes.map((change) => ({ ...change, operations: [...change.operations] }));
      const { html: changed, matched } = patchElements(html, patches);
      const lost = patches[matched.indexOf(false)];
      if (lost) {
        const name = lost.target.label ?? 'This';
        throw new Refusal(`“${name}” is made by the film’s script. Ask the agent to change it.`);
      }
      return changed;
    }
    case 'remove-elements':
      return removeElements(html, operation.targets);
    case 'change-animations': {
      const { mutations } = operation;
      if (mutations.length === 0) return html;
      const page = mutations.some(({ type }) => type.startsWith('add')) ? ensureTimelineScript(html) : html;
      // Only what moves the tweens of a clip has to know what lies in it.
      const elements = mutations.some(({ type }) => /^(?:shift|scale)-positions/.test(type))
        ? openSource(page).page
        : undefined;
      const changed = editTimelineScript(page, (script) =>
        mutations.reduce((text, mutation) => applyGsapMutation(text, mutation, elements), script),
      );
      return ensurePathPlugin(changed);
    }
  }
}
