/** What the app can do for an agent that is not ready: bring its program, or sign the person in. */
export type SetupKind = 'install' | 'sign-in';

/** The first agent's installation has kept the name that it had when there was no other. */
const firstStep = { name: 'install', step: 'install:claude' };

export function setupStep(kind: SetupKind, engine: string): string {
  const step = `${kind}:${engine}`;
  return step === firstStep.step ? firstStep.name : step;
}

export function readSetupStep(step: string): { kind: SetupKind; engine: string } | undefined {
  const [, kind, engine] = /^(install|sign-in):([a-z]+)$/.exec(step === firstStep.name ? firstStep.step : step) ?? [];
  return kind && engine ? { kind: kind as SetupKind, engine } : undefined;
}
