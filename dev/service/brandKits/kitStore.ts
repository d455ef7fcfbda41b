/*
 * Keeps brand kits, their files and open uploads in memory, and answers for the workspace that an
 * account is signed in to. Reading goes through placeOf, which finds only kits that this workspace
 * may see; changing and removing go through own, which also asks for ownership and a current
 * revision. Whatever is not allowed is thrown as a refusal with an HTTP status. Files either come
 * in through keep or are drawn from the kit's look on first request. The store starts out with the
 * seeds, and clear brings it back to them.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { CONTEXT_TAG } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { randomUUID } from 'node:crypto';
import { type Account, secret } from '../accounts.ts';
import { refused } from '../purses.ts';
import { type Look, makeFile } from './drawings.ts';
import { docOf, guidePages, seeds, toneNotes } from './kits.data.ts';
import { writePdf } from './writePdf.ts';

interface StoredFile {
  type: string;
  bytes: Uint8Array<ArrayBuffer>;
}

/**
 * Makes fields required that the contract leaves optional, so seed and create have to fill them
 * in.
 */
export type StoredKit = BrandKit &
  Required<Pick<BrandKit, 'name' | 'revision' | 'setup_status' | 'review'>> & { doc: NonNullable<BrandKit['doc']> };

/**
 * A kit with what the store knows beside it. read hands out the kit alone, without look or
 * sharing.
 */
interface Place {
  kit: StoredKit;
  look: Look;
  space: string;
  sharedWith: string[];
  updatedAt: string;
}

export interface KitUpload {
  kitId: string;
  type: string;
  address: string;
  bytes?: Uint8Array<ArrayBuffer>;
}

const types: Record<string, string> = {
  png: 'image/png',
  svg: 'image/svg+xml',
  woff2: 'font/woff2',
  wav: 'audio/wav',
};
const textTypes: Record<string, string> = { md: 'text/markdown', pdf: 'application/pdf' };

/** The brand kits of all workspaces. Forgotten with the program. */
export function createKitStore() {
  let places: Place[] = [];
  let defaults = new Map<string, string>();
  // Drawn files are held as promises, so requests that come while one is being drawn share that
  // work.
  const files = new Map<string, Promise<StoredFile | undefined> | StoredFile>();
  const uploads = new Map<string, KitUpload>();

  function keep(kitId: string, name: string, type: string, bytes: Uint8Array<ArrayBuffer>): string {
    // The random part keeps two files of the same name apart. The path must stay in the form that
    // file() takes apart: the kit's id, then a name without "/".
    const path = `_s3/${kitId}/${secret().slice(0, 8)}-${name}`;
    files.set(path, { type, bytes });
    return path;
  }
  function addNotes({ doc, brand_kit_id: id }: StoredKit) {
    const notes = { 'tone.md': new TextEncoder().encode(toneNotes), 'guide/brand-guide.pdf': writePdf(guidePages) };
    for (const [note, bytes] of Object.entries(notes)) {
      // The path takes only the last part of the name, "brand-guide.pdf", while the asset's note
      // keeps its folder "guide/".
      const path = keep(id, note.split('/').at(-1)!, textTypes[note.split('.').at(-1)!]!, bytes);
      doc.assets!.push({ path, note, purpose_tag: CONTEXT_TAG, owner_added: true });
    }
  }
  function seed() {
    // The doc is cloned because changes are made to a kit in place; without that they could reach
    // the seed data and survive a clear.
    places = seeds.map((seed) => {
      const kit: StoredKit = {
        ...{ brand_kit_id: seed.id, name: seed.look.name, revision: 3, setup_status: 'success', review: [] },
        identity_mark_id: 'marks/wordmark',
        summary: { scan: { job_id: `scan-${seed.id}`, status: 'done', percent: 100, url: `https://${seed.site}/` } },
        doc: structuredClone(docOf(seed)),
      };
      if (seed === seeds[0]) addNotes(kit);
      const { look, sharedWith = [], space } = seed;
      return { kit, look, space, sharedWith, updatedAt: '2026-11-02T09:00:00.000Z' };
    });
    // Defaults belong to a workspace, not to a person.
    defaults = new Map([['space-ada', seeds[0]!.id]]);
  }
  seed();

  // Only the workspace signed in to counts, not the others in account.spaces.
  const seenBy = ({ sharedWith, space }: Place, account: Account) =>
    [space, ...sharedWith].includes(account.space.space_id);
  function placeOf(account: Account, id: string): Place {
    const place = places.find((one) => one.kit.brand_kit_id === id && seenBy(one, account));
    // A kit that exists but is not visible gets the same answer as one that does not exist.
    if (!place) throw refused(404, 'brand_kit_not_found', 'There is no such brand kit.');
    return place;
  }
  /** For a change that is based on a revision. */
  function own(account: Account, id: string, expected: unknown): Place {
    // The checks go from 404 over 403 to 409, so a workspace that a kit is shared with learns that
    // it can't change it before any talk of revisions. Without an expected revision the last check
    // is skipped. The comparison is strict: the text "3" does not match revision 3.
    const place = placeOf(account, id);
    if (place.space !== account.space.space_id) throw refused(403, 'not_owner', 'This brand kit is shared with you.');
    if (expected !== undefined && expected !== place.kit.revision)
      throw refused(409, 'brand_revision_stale', 'The kit changed. Open it again, then make your change.');
    return place;
  }

  return {
    uploads,
    keep,
    list: (account: Account) => ({
      kits: places
        .filter((place) => seenBy(place, account))
        .map(({ kit, space, updatedAt }) => ({
          brand_kit_id: kit.brand_kit_id,
          name: kit.name,
          owned: space === account.space.space_id,
          updated_at: updatedAt,
          setup_status: kit.setup_status,
        })),
      pinned_brand_kit_id: defaults.get(account.space.space_id) ?? null,
    }),
    // This is the stored kit itself, not a copy. Edits belong in change, which also counts the
    // revision up.
    read: (account: Account, id: string) => placeOf(account, id).kit,
    /** Without an account: what works on its own, such as a scan. */
    find: (id: string) => places.find(({ kit }) => kit.brand_kit_id === id),
    create(account: Account, name: string): StoredKit {
      const id = `kit-${randomUUID().slice(0, 8)}`;
      const kit: StoredKit = {
        ...{ brand_kit_id: id, name, revision: 1, setup_status: 'in_progress', review: [], summary: {} },
        doc: { spec: {}, assets: [], rules: [] },
      };
      const look = { name, main: '#3A3A3A', accent: '#9A9A9A', light: '#FFFFFF' };
      const updatedAt = new Date().toISOString();
      places.push({ kit, look, space: account.space.space_id, sharedWith: [], updatedAt });
      return kit;
    },
    // The callback edits the stored kit in place, and the revision rises only once it has
    // returned. If two clients both start from revision 3, the first makes it 4 and the second is
    // refused with 409.
    change(account: Account, id: string, expected: unknown, change: (kit: StoredKit) => void): StoredKit {
      const place = own(account, id, expected);
      change(place.kit);
      place.kit.revision++;
      place.updatedAt = new Date().toISOString();
      return place.kit;
    },
    remove(account: Account, id: string, expected: number | undefined, onlyEmpty: boolean) {
      const { kit } = own(account, id, expected);
      // Rules don't count here: a kit with rules but no assets and no spec is still empty.
      const isEmpty = !kit.doc.assets?.length && Object.keys(kit.doc.spec ?? {}).length === 0;
      if (onlyEmpty && !isEmpty) throw refused(409, 'brand_kit_not_empty', 'The brand kit is not empty.');
      places = places.filter((place) => place.kit !== kit);
      if (defaults.get(account.space.space_id) === id) defaults.delete(account.space.space_id);
    },
    setDefault(account: Account, id: string) {
      // Goes through placeOf, not own, so a kit that is merely shared with the workspace can be
      // its default.
      defaults.set(account.space.space_id, placeOf(account, id).kit.brand_kit_id);
    },
    /** A kit's file; the drawn ones are made when they are first asked for. */
    async file(account: Account, path: string): Promise<StoredFile | undefined> {
      // "_s3/kit-1a2b3c4d/wordmark.png" gives the id "kit-1a2b3c4d" and the name "wordmark.png".
      // The id has to pass placeOf before any file is looked up.
      const [, id = '', name = ''] = /^_s3\/([\w-]+)\/([^/]+)$/.exec(path) ?? [];
      const { look } = placeOf(account, id);
      const type = types[name.split('.').at(-1)!] ?? '';
      // The promise is stored before it settles. A name that can't be drawn is remembered as
      // undefined and not tried again.
      if (!files.has(path))
        files.set(
          path,
          makeFile(look, name).then((bytes) => bytes && { type, bytes }),
        );
      return files.get(path);
    },
    clear() {
      // Files have to go before seed runs, since seeding puts the first kit's notes among them.
      files.clear();
      uploads.clear();
      seed();
    },
  };
}

export type KitStore = ReturnType<typeof createKitStore>;
