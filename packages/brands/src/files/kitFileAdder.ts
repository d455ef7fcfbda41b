import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { type BrandCall, type Person, boundToSignIn, createBrandCall } from '../client/brandCall.ts';
import { hasCode } from '../client/brandApiError.ts';
import { kitShape } from '../client/kitShape.ts';
import { writeKitPlan } from '../edits/writePlan.ts';
import type { KitFileKind } from './uploadKinds.data.ts';
import { type UploadedFile, uploadKitFile } from './uploadKitFile.ts';

/** As the service takes it, without the file and the revision. */
export interface ItemFields {
  category: string;
  [field: string]: unknown;
}

export const CONTEXT_FIELDS = { category: 'assets', purpose_tag: 'CONTEXT' } as const;

export function kindFor({ category, purpose_tag: tag }: ItemFields): KitFileKind {
  if (category === 'audio') return 'audio';
  if (category !== 'assets') return 'image';
  return tag === CONTEXT_FIELDS.purpose_tag ? 'context' : 'files';
}

/** Logos keep the name that the service gives them; all else is known by its file's. */
const named = (fields: ItemFields, { name }: UploadedFile) =>
  fields.category === 'assets' ? { note: name } : fields.category === 'marks' ? {} : { label: name };

export const addItem = (call: BrandCall, kitId: string, revision: number, fields: ItemFields): Promise<BrandKit> =>
  call(kitShape, 'POST', `/v1/brand/kits/${encodeURIComponent(kitId)}/items`, {
    ...fields,
    expected_revision: revision,
  });

interface AdderParts {
  person: Person;
  /** For whoever answers for the kit as it was read: one that has moved on meanwhile takes nothing. */
  heldRevision?: boolean;
}

/** Puts files into kits. One that took minutes to arrive is not lost because the kit has changed since: it is in nobody's way. */
export function createKitFileAdder({ heldRevision = false, person }: AdderParts) {
  async function onNewest(
    call: BrandCall,
    kitId: string,
    revision: number,
    add: (revision: number) => Promise<BrandKit>,
  ) {
    try {
      return await add(revision);
    } catch (failure) {
      if (heldRevision || !hasCode(failure, 'brand_revision_stale')) throw failure;
      const { revision: newest = revision } = await call(
        kitShape,
        'GET',
        `/v1/brand-kits/${encodeURIComponent(kitId)}`,
      );
      return add(newest);
    }
  }

  async function addOne(call: BrandCall, kitId: string, revision: number, fields: ItemFields, path: string) {
    const file = await uploadKitFile(call, kitId, kindFor(fields), path);
    const item = { ...named(fields, file), ...fields, upload_id: file.uploadId };
    return onNewest(call, kitId, revision, (expected) => addItem(call, kitId, expected, item));
  }

  /** One after another, each on what the one before has made of the kit. */
  async function addFiles(kitId: string, revision: number, files: readonly { path: string; fields: ItemFields }[]) {
    const call = createBrandCall(boundToSignIn(person));
    let kit: BrandKit | undefined;
    for (const { fields, path } of files) kit = await addOne(call, kitId, kit?.revision ?? revision, fields, path);
    return kit;
  }

  return {
    addFiles,
    async addFont(
      kitId: string,
      revision: number,
      { family, weight }: { family: string; weight: number },
      path: string,
    ): Promise<BrandKit> {
      const call = createBrandCall(boundToSignIn(person));
      const { uploadId } = await uploadKitFile(call, kitId, 'font', path);
      const op = { op: 'add_font_face', family, weight, upload_id: uploadId };
      return onNewest(call, kitId, revision, (expected) =>
        writeKitPlan(call, kitId, [op], `Added the font ${family}`, { revision: expected }),
      );
    },
  };
}

export type KitFileAdder = ReturnType<typeof createKitFileAdder>;
