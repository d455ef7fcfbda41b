import { type EngineFacts, type EngineId, engineFacts } from './engineFacts.data.ts';

export function isEngine(id: string): id is EngineId {
  return Object.hasOwn(engineFacts, id);
}

export function factsOf(id: string): EngineFacts | undefined {
  return isEngine(id) ? engineFacts[id] : undefined;
}

export function engineLabel(id: string): string {
  return factsOf(id)?.label ?? id.replace(/^(?:custom:|own-)/, '');
}

/** Programs can be named by variables, as for trying another build. */
export function programOf(id: EngineId, env: NodeJS.ProcessEnv): string {
  return (id === 'claude' && env.VANTORA_AGENT_BIN) || engineFacts[id].program;
}

/** Ids of conversations come from programs and old files, and go into command lines. */
export function isSessionId(value: unknown): value is string {
  return typeof value === 'string' && /^[\dA-Za-z][\w.:-]{0,199}$/.test(value);
}
