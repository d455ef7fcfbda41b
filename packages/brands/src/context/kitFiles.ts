import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { CONTEXT_TAG, hiddenItems, visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { posix } from 'node:path';

export interface KitFile {
  asset_path: string;
  name: string;
  itemId: string;
  audio: boolean;
}

export interface ContextFile {
  itemId: string;
  /** May have folders in it. */
  name: string;
  path: string;
}

function assetsOf(kit: BrandKit) {
  const hidden = hiddenItems(kit);
  return (kit.doc?.assets ?? []).flatMap(({ label, note, path, purpose_tag: tag }) => {
    const itemId = `assets/${path}`;
    return path && !hidden.has(itemId) ? [{ itemId, path, tag, label, note }] : [];
  });
}

/** What a film may use: sounds first, then all other files. */
export function kitFiles(kit: BrandKit): KitFile[] {
  const sounds = (visibleSpec(kit).audio ?? []).flatMap(({ asset_path: path, label, name }) =>
    path ? [{ asset_path: path, name: label || name, itemId: `audio/${name}`, audio: true }] : [],
  );
  const others = assetsOf(kit)
    .filter(({ tag }) => tag !== CONTEXT_TAG)
    .map(({ itemId, label, note, path }) => ({
      asset_path: path,
      name: label || note || posix.basename(path),
      itemId,
      audio: false,
    }));
  return [...sounds, ...others];
}

/** What tells an agent of the brand, and never shows in a film unless the person asks. */
export const contextFiles = (kit: BrandKit): ContextFile[] =>
  assetsOf(kit)
    .filter(({ tag }) => tag === CONTEXT_TAG)
    .map(({ itemId, label, note, path }) => ({ itemId, name: note || label || posix.basename(path), path }));
