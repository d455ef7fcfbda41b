import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';

const efforts = ['low', 'medium', 'high', 'xhigh', 'max'];

/**
 * Names that stand for the newest model of their kind, so that they do not age. Agents whose names change with every
 * version choose by themselves.
 */
export const engineModels: Record<string, EngineModel[]> = {
  claude: [
    { id: 'default', name: 'Default', effortOptions: efforts, isDefault: true },
    { id: 'opus', name: 'Opus', effortOptions: efforts, fast: true },
    { id: 'sonnet', name: 'Sonnet', effortOptions: efforts },
    { id: 'haiku', name: 'Haiku', effortOptions: [] },
  ],
};

export const knownEfforts = ['off', 'none', 'minimal', ...efforts, 'adaptive', 'ultra'];
