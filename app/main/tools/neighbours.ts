import type { ReadRecipe } from '@vantora/tools/film/footageNotes.ts';
import type { MomentBundles } from '@vantora/tools/library/momentsRoute.ts';
import type { Gateway } from '@vantora/tools/vision/askModel.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { request } from '@vantora/system/http/request.ts';
import type { KitAssistant } from '@vantora/tools/families/kitTools.ts';
import type { StepNeighbours } from '@vantora/tools/steps/stepNeighbours.ts';
import type { Host } from '../host.ts';

/** What tools need of concerns that the app can do without. Each is bound by its owner while installing. */
export interface ToolNeighbours {
  gateway?: Gateway;
  steps?: Omit<StepNeighbours, 'open'>;
  library?: () => Promise<{ api: string; token: string } | undefined>;
  bundles?: MomentBundles;
  /** The library's Moments in the order for this person; `exposed`: they have seen that order. */
  feed?: { moments: () => Promise<Moment[]>; exposed: (owner: string, personalized: boolean) => void };
  kitAssistant?: KitAssistant;
  /** How a generated file was made. */
  recipeOf?: ReadRecipe;
  /** The app can use the computer for agents. */
  usesComputer?: true;
  /** The person has allowed reports to carry words of programs. */
  mayTellWords: () => boolean;
}

const known = new WeakMap<Host['paths'], ToolNeighbours>();

export function toolNeighboursOf({ paths }: Pick<Host, 'paths'>): ToolNeighbours {
  const base = paths.packaged ? undefined : process.env.VNA_DESKTOP_MOMENT_BUNDLES;
  const alone = { mayTellWords: () => false, ...(base && { bundles: { base, fetch: request } }) };
  return known.get(paths) ?? known.set(paths, alone).get(paths)!;
}
