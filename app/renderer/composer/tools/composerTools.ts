import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { accountNow } from '../../account/accountStore.ts';
import { flagOn } from '../../frame/flags.ts';
import { neighbour } from '../neighbours.ts';
import { readPillToken, writePillToken } from '../references/promptReference.ts';
import { abilities, type Ability } from './abilities.data.ts';

/** A tool as it is offered now. With `why` it is shown, and cannot be used. */
export interface Tool extends Ability {
  why?: string;
}

export interface AgentCan {
  loadsSkills: boolean;
  drivesComputer: boolean;
}

export const noSkills = 'This agent cannot load skills. Choose another.';

export function agentCan(engine: EngineRow | undefined): AgentCan {
  return {
    loadsSkills: !engine?.loadsNoSkills && !engine?.custom,
    drivesComputer: engine?.drivesComputer === true,
  };
}

/** The tools that this build, its flags and the chosen agent allow, in the order of the menu. */
export function composerTools({ drivesComputer, loadsSkills }: AgentCan): Tool[] {
  const offered: Record<string, boolean> = {
    storyboard: !flagOn('desktop-storyboard-off'),
    podcast: flagOn('desktop-podcast'),
    'edit-footage': flagOn('desktop-edit-footage'),
    'side-quest': flagOn('desktop-side-quest'),
    'omni-reference': desktop.omniRefSupported && flagOn('desktop-omni-ref'),
    'brand-kit': neighbour('brandKits') !== undefined,
    voice: accountNow() !== null,
    'computer-use': desktop.computerUseSupported && flagOn('desktop-computer-use'),
  };
  return abilities
    .filter(({ id }) => offered[id] ?? true)
    .map((ability) => {
      if (ability.skill && !loadsSkills) return { ...ability, why: noSkills };
      const isOutOfReach = ability.id === 'computer-use' && !drivesComputer;
      return isOutOfReach ? { ...ability, why: 'This agent cannot work the computer. Choose another.' } : ability;
    });
}

export const abilityToken = ({ id, length, name }: Ability, seconds = length?.seconds): string =>
  writePillToken({ t: 'ability', id, name, ...(seconds !== undefined && { seconds }) });

export const heldIds = (tokens: readonly string[]): string[] =>
  tokens.flatMap((token) => {
    const reference = readPillToken(token);
    return reference?.t === 'ability' ? [reference.id] : [];
  });

/** A word of its name begins so: "#" also begins colours and numbers, which must find nothing. */
export function matchTools(tools: readonly Tool[], query: string): Tool[] {
  const wanted = ` ${query.toLowerCase()}`;
  return tools.filter(({ id, name }) => ` ${name} ${id}`.toLowerCase().includes(wanted));
}
