import { track } from './track.ts';

type Guard = 'ipc' | 'page' | 'paid' | 'link' | 'step' | 'tool' | 'resend' | 'plan' | 'studio';
type OriginOf = (folder: string) => Promise<'own' | 'received'>;

const told = new Set<string>();
let originOf: OriginOf | undefined;

/** Whether what lies in a folder is the person's own, only the app knows. */
export function setGuardOrigin(find: OriginOf): void {
  originOf = find;
}

/** Notes that a guard has said no. Once for each reason and folder: an agent may try the same thing all day. */
export function noteGuardRefusal(guard: Guard, reason: string, folder?: string): void {
  const key = JSON.stringify([guard, reason, folder]);
  if (told.has(key)) return;
  told.add(key);
  // Whoever made a link, it was not this app.
  const unasked = guard === 'link' ? 'imported' : 'unknown';
  const tell = (origin = unasked) => track('desktop.guard_refused', { schema_version: 1, guard, reason, origin });
  if (folder !== undefined && originOf) originOf(folder).then(tell, () => tell());
  else tell();
}
