import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';

const efforts = ['low', 'medium', 'high', 'xhigh', 'max'];

/**
 * Names that stand for the newest model of their kind, so that they do not age. Agents whose names change with every
 * version choose by themselves.
 */
export const engineModels: Record<string, EngineModel[]> = {
  quor: [{ id: 'default', name: 'Default', effortOptions: ['low', 'medium', 'high'], isDefault: true }],
  claude: [
    { id: 'default', name: 'Default', effortOptions: efforts, isDefault: true },
    { id: 'opus', name: 'Opus', effortOptions: efforts, fast: true },
    { id: 'sonnet', name: 'Sonnet', effortOptions: efforts },
    { id: 'haiku', name: 'Haiku', effortOptions: [] },
  ],
};

export const CLAUDE_DEFAULT_MODEL = 'default';
/** For the app's own planning, such as a brief from a rough idea: somebody waits for it, and it needs no tools. */
export const CLAUDE_PLAN_MODEL = 'sonnet';

/** "Opus" for every name under which that model goes; nothing for a name that says none. */
export function modelLabel(id: string): string | undefined {
  return engineModels.claude!.find((model) => id.toLowerCase().includes(model.id))?.name;
}

export const knownEfforts = ['off', 'none', 'minimal', ...efforts, 'adaptive', 'ultra'];
