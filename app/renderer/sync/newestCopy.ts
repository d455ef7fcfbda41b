import { create } from 'zustand';
import { sameAccount } from '../account/sameAccount.ts';

type Copies = Awaited<ReturnType<typeof desktop.sync.cloudCopies>>;

/** What the signed-in workspace has got last: people know their workspace by it. None until a list of it was read. */
export const useNewestCopy = create<{ title: string | null }>(() => ({ title: null }));

export const forgetNewestCopy = (): void => useNewestCopy.setState({ title: null });

export async function readCopies(): Promise<Copies> {
  const isSame = sameAccount();
  const read = await desktop.sync.cloudCopies();
  if (isSame()) useNewestCopy.setState({ title: read.copies[0]?.title || null });
  return read;
}
