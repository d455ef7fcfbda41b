/*
 * Decides what picking a tool does, in a fixed order: a tool already in the message is taken out,
 * one that cannot be used is ignored, and the rest are counted and then open their own picker or
 * flow or add a token.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import { neighbour } from '../neighbours.ts';
import type { ToolStack } from '../references/wordsAndTools.ts';
import { abilityToken, heldIds, type Tool } from './composerTools.ts';
import { startReferenceVideo } from './referenceVideoStart.ts';

export type PickSource = 'menu' | 'typed' | 'tools' | 'nudge';

interface PickParts {
  stack: ToolStack;
  project: Folder | null;
  showVoices: () => void;
}

/** Puts a tool into the message, or takes it out again; one that has a picker of its own opens that. */
export function pickTool(tool: Tool, source: PickSource, { project, showVoices, stack }: PickParts): void {
  const held = heldIds(stack.tokens).indexOf(tool.id);
  // Comes before the check of `why`, so a tool that became unusable after a change of agent can
  // still be taken out.
  if (held >= 0) return stack.remove(held);
  if (tool.why) return;
  track(`ability_picked:${tool.id}:${source}`);
  if (tool.app === 'brand-kit') void neighbour('brandKits')?.choose(project);
  else if (tool.app === 'voice-picker') showVoices();
  else if (tool.id === 'omni-reference' && project === null && neighbour('referenceVideos')) void startReferenceVideo();
  else stack.add(abilityToken(tool));
}
