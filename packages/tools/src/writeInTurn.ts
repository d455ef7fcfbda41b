import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withProjectLock } from '@vantora/studio-server/files/projectLock.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';

/** What an agent writes while it works belongs to its turn, and goes with that when it is taken back. `what`: "the words were edited". */
export async function writeInTurn(project: Folder, files: FileWrite[], what: string): Promise<void> {
  const answer = await withProjectLock(project, () => writeTogether(project, files));
  if (!answer.ok) throw new Refusal(`${answer.path} changed while ${what}. Try again.`);
}
