/*
 * Carries out single changes to a brand kit. createKitChanges gives back one function that maps
 * each type of change to the client, adder or plan call that makes it. Each of these calls carries
 * the revision of the kit that was passed in, so a change meant for an older state can be told
 * apart; isStale recognises the failure that follows from it. countItems and closedBy only read a
 * kit.
 */
import { type BrandApiError, hasCode } from '@vantora/brands/client/brandApiError.ts';
import type { KitClient } from '@vantora/brands/client/kitClient.ts';
import { createContextFileOps } from '@vantora/brands/context/contextFileOps.ts';
import { voiceOp } from '@vantora/brands/edits/voiceOp.ts';
import { writeKitPlan } from '@vantora/brands/edits/writePlan.ts';
import type { KitFileAdder } from '@vantora/brands/files/kitFileAdder.ts';
import { kitView } from '@vantora/brands/kitView.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { basename } from 'node:path';
import type { KitChange } from './kitOp.ts';

export interface AgentKitParts {
  client: KitClient;
  /** One that puts nothing into a kit which has moved on. */
  adder: KitFileAdder;
  addGoogleFont: (kitId: string, revision: number, family: string, weight: number) => Promise<BrandKit>;
  /** The project's films follow this kit from now on. */
  use: (project: Folder, kitId: string) => Promise<void>;
  /** Tells the pages, and fetches what is new in the kit. */
  changed: (kit?: BrandKit) => Promise<unknown>;
}

/** Somebody else has changed the kit since it was read. */
export const isStale = (failure: unknown): failure is BrandApiError => hasCode(failure, 'brand_revision_stale');

/**
 * Only these six lists count: 3 colors and 2 logos with nothing else give 5.
 */
export function countItems(kit: BrandKit): number {
  const { colors, contextFiles, files, logos, productImages, type } = kitView(kit);
  return [colors, contextFiles, files, logos, productImages, type].reduce((sum, { length }) => sum + length, 0);
}

/** Why a kit takes nothing new just now. */
export function closedBy({ name = 'This kit', summary }: BrandKit): string | undefined {
  // A kit with no scan on record counts as open, as does one whose scan has any status but these
  // two.
  const isRead = ['queued', 'running'].includes(summary?.scan?.status ?? '');
  return isRead ? `${name} is still being read from its website.` : undefined;
}

/** Makes one change that the person has allowed, to the kit as it was then. Answers the kit as it is now. */
export function createKitChanges({
  addGoogleFont,
  adder,
  client,
}: Pick<AgentKitParts, 'addGoogleFont' | 'adder' | 'client'>) {
  const context = createContextFileOps(client, adder);

  return async (kit: BrandKit, op: KitChange, project: Folder): Promise<BrandKit> => {
    const { brand_kit_id: id, revision = 0 } = kit;
    // The path is resolved before any call on the kit, so a failure here leaves the kit unchanged.
    // A change without a file gets an empty path, by which add_font below tells a Google font from
    // a font file.
    const file = 'file' in op && op.file !== undefined ? await insideProject(project, op.file) : '';
    const write = (one: object) => writeKitPlan(client.call, id, [one], 'Asked for by an agent', { revision });
    // One file goes in at a time, and the adder's answer is taken to be the kit as it is
    // afterwards.
    const add = async (fields: { category: string; [field: string]: unknown }) =>
      (await adder.addFiles(id, revision, [{ path: file, fields }]))!;
    switch (op.type) {
      case 'add_color':
        return client.add(id, revision, {
          category: 'colors',
          name: op.name,
          hex: op.hex,
          ...(op.role && { role: op.role }),
        });
      case 'set_color_role':
        // A missing or empty role is sent as null; changeLines shows the same case as a role of
        // none.
        return client.setColorRole(id, revision, op.name, op.role || null);
      case 'add_logo':
        // The label of a logo is stored in note, while that of a product image goes into label.
        return add({ category: 'marks', kind: op.kind, ...(op.label && { note: op.label }) });
      case 'add_product_image':
        return add({ category: 'surfaces', ...(op.label && { label: op.label }) });
      case 'add_font':
        return file ? adder.addFont(id, revision, op, file) : addGoogleFont(id, revision, op.family, op.weight);
      case 'set_description':
        return write({ op: 'set_description', description: op.description });
      case 'set_voice':
        return write(voiceOp(kit, op));
      case 'add_context_file':
        // A file at docs/tone.md enters the kit as tone.md, without its folder.
        return (await context.addContextFiles(id, revision, [{ file, name: basename(file) }]))!;
      case 'replace_context_file':
        return context.replaceFile(id, revision, op.itemId, file);
      case 'remove_context_file':
        return context.removeFile(id, revision, op.itemId);
      case 'set_rules':
        return client.setRules(id, revision, op.rules);
      case 'rename':
        return write({ op: 'set_name', name: op.name });
      case 'remove_item':
        // Removal is a verdict of drop on the item; context files do not come this way but have
        // their own case above.
        return client.verdict(id, revision, op.itemId, 'drop');
    }
  };
}
