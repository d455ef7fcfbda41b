/*
 * Lets the person add files from this computer to a kit, through a dialog or by dropping them. The
 * handlers find the paths, read or sort the files where needed, and send them with the revision
 * the page last saw. The changed kit then goes through `changed`, so that pages and disk follow.
 * Single files and fonts pass through `shown` before that, which gives their pictures a moment to
 * arrive. Reports carry rough sizes and counts, not names.
 */
import { collectContextFiles } from '@vantora/brands/context/collectContextFiles.ts';
import { readFont } from '@vantora/brands/files/readFont.ts';
import { type KitFileKind, kitFileExtensions, uploadKinds } from '@vantora/brands/files/uploadKinds.data.ts';
import { kindFor } from '@vantora/brands/files/kitFileAdder.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import type { OpenOptions } from '@vantora/shell/types.ts';
import type { brandKitsBridge } from '@vantora/studio-contracts/bridge/areas/brandKits.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { markedReason } from '@vantora/system/reports/markFailure.ts';
import { track } from '@vantora/system/reports/track.ts';
import { basename, parse } from 'node:path';
import type { Host } from '../host.ts';
import type { BrandService } from './brandService.ts';
import { assertPersons } from './kitHandlers.ts';

type FileHandlers = Pick<
  Handlers<typeof brandKitsBridge>,
  'brandKits:addContext' | 'brandKits:addFile' | 'brandKits:addFont' | 'brandKits:createFromPdf' | 'brandKits:fontName'
>;

/** Of these the person adds several at once. */
const takesSeveral = ['assets', 'surfaces'];
/** So long a page waits for the pictures of what it has just added. */
const warmMs = 1500;

/**
 * The edges must rise, as the first one that is not below the value wins, and each belongs to its
 * own bucket: 5 files give '2-5', 6 give '6-20', and 21 pass all edges and give '21+'.
 */
const bucketOf = (value: number, edges: readonly [upTo: number, name: string][], more: string) =>
  edges.find(([upTo]) => value <= upTo)?.[1] ?? more;
const countOf = (files: number) =>
  bucketOf(
    files,
    [
      [1, '1'],
      [5, '2-5'],
      [20, '6-20'],
    ],
    '21+',
  );
/**
 * Counts in decimal megabytes: 1,000,000 bytes are still '0-1mb', one more is '1-10mb'.
 */
const sizeOf = (bytes: number) =>
  bucketOf(
    bytes,
    [
      [1e6, '0-1mb'],
      [1e7, '1-10mb'],
      [1e8, '10-100mb'],
    ],
    '100mb+',
  );

/** Adds to kits what lies on this computer, and was chosen there. */
export function buildKitFileHandlers({ shell }: Host, brands: BrandService): FileHandlers {
  const { adder, cache, changed, client, contextFileOps: context, person } = brands;
  const choose = (options: OpenOptions) => inDialog(() => shell.dialogs.open(options));
  const chooseOf = (kind: KitFileKind, many = false) =>
    choose({ many, filters: [{ name: uploadKinds[kind].filter, extensions: kitFileExtensions(kind) }] });

  async function shown(kit: BrandKit | undefined): Promise<BrandKit | null> {
    if (!kit) return null;
    // The wait ends after 1500 ms at the latest and the kit is returned either way, as it is
    // already changed. A failed warming is passed over here; `changed` starts another, whose
    // failure is noted.
    await answerWithin(
      brands.warm(kit).catch(() => undefined),
      warmMs,
    );
    return changed(kit);
  }

  function chooseContext({ sender }: CallEvent, kind: unknown): Promise<string[]> {
    // Thrown before a dialog opens, which would appear in the app window and not in the tab that
    // asked.
    if (sender.kind === 'tab') throw new Refusal('Choose the files in the app window: a browser tab has no way to.');
    if (kind === 'folder') return choose({ folder: true });
    const extensions = kitFileExtensions('image', 'context');
    return choose({ many: true, filters: [{ name: 'Images and brand context', extensions }] });
  }

  return {
    async 'brandKits:createFromPdf'() {
      const [file] = await choose({ filters: [{ name: 'Brand guidelines', extensions: ['pdf'] }] });
      if (!file) return null;
      // The kit has to exist before a file can be added to it. It is named after the file without
      // its ending: 'guide.pdf' makes a kit 'guide', while the file keeps its full name.
      const id = await client.createBlank(parse(file).name);
      try {
        const { revision = 0 } = await client.read(id);
        const kit = await context.addContextFiles(id, revision, [{ file, name: basename(file) }]);
        changed(kit);
      } catch (failure) {
        // Takes back the blank kit, so that a failed upload leaves none behind. `onlyEmpty` keeps
        // a kit that did get something, and a failure of the removal does not hide the first one.
        await client.remove(id, { onlyEmpty: true }).catch(() => undefined);
        throw failure;
      }
      return { brand_kit_id: id };
    },

    async 'brandKits:addContext'(event, kitId, revision, files) {
      assertPersons(event);
      const kind = Array.isArray(files) ? 'drop' : files === 'folder' ? 'folder' : 'files';
      // Remembered before the dialog, which can stay open for long. If somebody else is signed in
      // when it closes, the files would go to the wrong account, so the comparison below stops
      // them.
      const signIn = person.signInNow();
      const paths = Array.isArray(files) ? readHandedPaths(files, event) : await chooseContext(event, files);
      // Choosing nothing is no failure: it ends before the `try` and leaves no report.
      if (!paths.length) return null;
      try {
        if (person.signInNow() !== signIn) throw new Refusal('Your sign-in changed, so nothing was added. Try again.');
        const found = await collectContextFiles(paths);
        const kit = await context.addCollected(String(kitId), Number(revision), found);
        // The collected files come in groups; they are put in one list to count them and add up
        // their bytes.
        const all = Object.values(found).flat();
        const bytes = all.reduce((sum, file) => sum + file.bytes, 0);
        track('desktop_brand_kit_context_added', { kind, files: countOf(all.length), bytes: sizeOf(bytes) });
        return changed(kit) ?? null;
      } catch (failure) {
        // Just these three reasons are reported by name. Any other, or none, goes out as 'upload',
        // while the page still gets the failure itself.
        const known = ['too_many', 'wrong_kind', 'name_too_long'];
        const reason = markedReason(failure) ?? '';
        track('desktop_brand_kit_context_failed', { kind, reason: known.includes(reason) ? reason : 'upload' });
        throw failure;
      }
    },

    async 'brandKits:addFile'(_event, kitId, revision, { category, kind, label, role }) {
      // Empty optional fields are left out instead of sent as empty. The fields also decide,
      // through `kindFor`, which file types the dialog offers.
      const fields = {
        category: String(category),
        ...(kind && { kind }),
        ...(role && { role }),
        ...(label && { label }),
      };
      const paths = await chooseOf(kindFor(fields), takesSeveral.includes(fields.category));
      return shown(
        await adder.addFiles(
          String(kitId),
          Number(revision),
          paths.map((path) => ({ path, fields })),
        ),
      );
    },

    async 'brandKits:addFont'(_event, kitId, revision) {
      const [file] = await chooseOf('font');
      if (!file) return null;
      const font = await readFont(file);
      // The font is read before it is sent, so a file that cannot be read as one is refused
      // without an upload.
      if (!font) throw new Refusal(uploadKinds.font.refused);
      return shown(await adder.addFont(String(kitId), Number(revision), font, file));
    },
    async 'brandKits:fontName'(_event, kitId, hostedUrl) {
      // Brings the hosted font to this disk through the cache, to read its name there. A file that
      // did not come, cannot be read or has no family name gives null.
      const [file] = await cache.warm(String(kitId), [{ reference: String(hostedUrl) }]);
      return (file && (await readFont(file))?.family) || null;
    },
  };
}
