import { availableParallelism } from 'node:os';

/** What is used of the runtime. */
export interface Runtime {
  InferenceSession: { create: (file: string, options: object) => Promise<Session> };
  Tensor: new (type: 'float32', data: Float32Array, dimensions: readonly number[]) => Tensor;
}
interface Tensor {
  data: Float32Array;
}
export interface Session {
  inputNames: readonly string[];
  outputNames: readonly string[];
  run: (feeds: Record<string, Tensor>, fetches: readonly string[]) => Promise<Record<string, Tensor>>;
}

const settings = {
  graphOptimizationLevel: 'all',
  logSeverityLevel: 3,
  enableCpuMemArena: false,
  // Half of them is what it would take, and then it takes twice as long.
  intraOpNumThreads: availableParallelism(),
  // Threads that wait for work by turning in circles take the time of whatever else runs.
  extra: { session: { intra_op: { allow_spinning: '0' } } },
};

export interface ModelPlace {
  file: string;
  /** What it runs best on, where a computer has it. */
  provider?: 'webgpu' | 'coreml';
}

/** Models stay open for as long as the process. One that could not be opened is tried again when it is next needed. */
export function createSessions({ InferenceSession }: Pick<Runtime, 'InferenceSession'>) {
  const open = new Map<string, Promise<Session>>();

  async function create({ file, provider }: ModelPlace): Promise<Session> {
    const on = (name: string) => InferenceSession.create(file, { ...settings, executionProviders: [name] });
    return provider ? on(provider).catch(() => on('cpu')) : on('cpu');
  }

  return {
    get(model: ModelPlace): Promise<Session> {
      const known = open.get(model.file);
      if (known) return known;
      const session = create(model);
      open.set(model.file, session);
      session.catch(() => open.delete(model.file));
      return session;
    },
  };
}
