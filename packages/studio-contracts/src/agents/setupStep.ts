/** What the app can do for an agent that is not ready: bring its program, or sign the person in. */
export type SetupKind = 'install' | 'sign-in';

export function setupStep(kind: SetupKind, engine: string): string {
  return kind === 'install' && engine === 'claude' ? 'install' : `${kind}:${engine}`;
}

export function readSetupStep(step: string): { kind: SetupKind; engine: string } | undefined {
  if (step === 'install') return { kind: 'install', engine: 'claude' };
  const [, kind, engine] = /^(install|sign-in):([a-z]+)$/.exec(step) ?? [];
  return kind && engine ? { kind: kind as SetupKind, engine } : undefined;
}
