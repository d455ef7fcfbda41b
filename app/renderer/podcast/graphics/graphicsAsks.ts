/*
 * Words the requests about graphics and recognises them again later. Both sides share `openings`:
 * each request begins with one of them, and a job is matched by how its words begin. Changing an
 * opening therefore means that jobs sent with the old one are no longer recognised.
 */
import {
  graphicKinds,
  graphicRegisters,
  type GraphicKind,
  type GraphicRegister,
} from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';

export interface GraphicsWish {
  energy: GraphicRegister;
  colours: 'footage' | 'kit';
  kinds: readonly GraphicKind[];
}

/** Requests about graphics are known by their first words. */
const openings = {
  suggest: 'Suggest graphics for',
  change: 'Change the graphics:',
  picture: 'Make the picture of',
  port: 'Make the graphics of',
};

/** What Zibbo's agent is asked for. Nothing of it is built before the person says so. */
export const graphicsAsks = {
  // Expects at least one kind, or the last sentence would name none; GraphicsOffer keeps its
  // button off until then.
  suggest: ({ colours, energy, kinds }: GraphicsWish, what: 'cut' | 'episode'): string =>
    [
      `${openings.suggest} this ${what}, from what is said, as a storyboard that I look over first.`,
      `Pace: ${graphicRegisters[energy].label.toLowerCase()}.`,
      `Colours: ${colours === 'kit' ? 'those of the brand kit' : 'from the footage'}.`,
      `Only these kinds: ${kinds.map((kind) => graphicKinds[kind].label.toLowerCase()).join(', ')}.`,
    ].join(' '),
  change: (words: string): string => `${openings.change} ${words}`,
  port: `${openings.port} the Moments that I approved, then write the list again.`,
  // Titles may be the same for two graphics, so the id goes along to tell which is meant.
  picture: (title: string, id: string): string => `${openings.picture} “${title}” for the graphic ${id}.`,
};

/**
 * The instruction counts only where a job has no `ask`.
 */
const wordsOf = ({ ask, instruction }: AgentJob) => ask ?? instruction;

export const isSuggesting = (job: AgentJob): boolean => wordsOf(job).startsWith(openings.suggest);
/**
 * True for suggestions too, since theirs is one of the openings.
 */
export const isAboutGraphics = (job: AgentJob): boolean =>
  Object.values(openings).some((opening) => wordsOf(job).startsWith(opening));
