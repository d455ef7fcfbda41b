import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { readRecord } from './kitRecords.ts';
import { showChanged, useKits } from './kitStore.ts';

const { showNotice } = noticeChannel('home');

/** Changes the open kit, one change at a time; nothing when it was refused or called off. */
async function edit(change: (kitId: string, revision: number) => Promise<BrandKit | null>): Promise<true | undefined> {
  const { busy, kit, kitId } = useKits.getState();
  if (busy || !kit || !kitId) return undefined;
  useKits.setState({ busy: true });
  try {
    const changed = await change(kitId, kit.revision ?? 0);
    if (changed) showChanged(changed);
    return changed ? true : undefined;
  } catch (failure) {
    showNotice(failureSentence(failure), 'error');
    // It may have been refused because somebody else was first.
    await readRecord(kitId).then(showChanged, () => undefined);
    return undefined;
  } finally {
    if (useKits.getState().kitId === kitId) useKits.setState({ busy: false });
  }
}

export const setVerdict = (itemId: string, as: 'keep' | 'drop') =>
  edit((kit, revision) => desktop.brandKits.verdict(kit, revision, itemId, as));

export const setColorJob = (name: string, role: string | null) =>
  edit((kit, revision) => desktop.brandKits.setColorRole(kit, revision, name, role));

export const setRules = (rules: string[]) => edit((kit, revision) => desktop.brandKits.setRules(kit, revision, rules));

export const addItem = (fields: Record<string, unknown>) =>
  edit((kit, revision) => desktop.brandKits.add(kit, revision, fields));

export const addFile = (file: { category: string; kind?: string; role?: string; label?: string }) =>
  edit((kit, revision) => desktop.brandKits.addFile(kit, revision, file));

export const addFont = () => edit((kit, revision) => desktop.brandKits.addFont(kit, revision));

export const addContext = (files: string[] | 'folder' | 'files') =>
  edit((kit, revision) => desktop.brandKits.addContext(kit, revision, files));

/** A page in a browser's tab cannot choose files of this computer. */
export const choosesFiles = (): boolean => 'addFile' in desktop.brandKits;

/** What was dropped on a page, files and folders alike. */
export async function addDropped({ files }: DataTransfer): Promise<void> {
  const paths = await Promise.all([...files].map((file) => desktop.assets.pathOf(file)));
  const known = paths.filter(Boolean);
  if (known.length > 0) await addContext(known);
  else if (files.length > 0) showNotice('Files are added to a kit in the app’s own window.', 'error');
}

/** It is as the person wants it. */
export const finishKit = () => edit((kit, revision) => desktop.brandKits.finish(kit, revision));
