/*
 * Replaces the file that a picture or video element shows, and can put the earlier one back.
 * `replace` finds the element's kind, brings the chosen file into the project where needed, and
 * passes its address to `write`, which checks and changes the markup inside one edit. What `write`
 * answers as `was` holds the old address and marks, and serves as the `before` choice that
 * reverses it. Problems are thrown as refusals on the way and told to the user in `apply`, which
 * then answers null.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { plainLabel } from '@vantora/core/source/derived/changedInPlace.ts';
import { DERIVED } from '@vantora/core/source/derived/derivedNames.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileOf } from '../clipKey.ts';
import { addressFrom, pathFrom } from '../saves/filmFiles.ts';
import { importFiles } from '../saves/importFiles.ts';
import { fail, type EditParts } from './editParts.ts';
import { editOfLayers, type Layer } from './layerSteps.ts';

/** What an element says of the very file that it shows. */
type FileMarks = Record<string, string | null>;

/** A file of the project, a picker, what it was before, a file elsewhere on the computer, or one of the library. */
export type ReplaceChoice =
  | ProjectPath
  | 'disk'
  | { kind: 'before'; src: string; marks: FileMarks }
  | { kind: 'project'; path: string }
  | { kind: 'library'; sha: string };

export interface ReplaceOptions {
  current: ProjectPath;
  files: ListedMedia[];
}

/** What the element has to show still; `changed` is told where it does not. */
type Expected = string | { path: ProjectPath; changed: string };

/**
 * Elements with other names have no kind, so `findTarget` answers null for them.
 */
const KINDS = new Map<string, 'image' | 'video'>([
  ['img', 'image'],
  ['video', 'video'],
]);
/**
 * These are saved, cleared and put back together; a name missing here would survive a replacement
 * and describe the wrong file.
 */
const FILE_MARKS = ['srcset', 'data-source-duration', ATTRIBUTE.label, ...Object.values(DERIVED)];
const NOT_READY = {
  gone: 'That file is not there any more.',
  'not-a-file': 'That is a folder, not a file.',
  outside: 'That file lies outside of what this project may read.',
};
const FAILING = 'Could not replace it';

/** Another picture or video in the place of one, with all else as it was. */
export function createMediaReplace({
  projectId,
  projectPath,
  edit,
  read,
  blockReason,
  tell,
}: Pick<EditParts, 'projectId' | 'projectPath' | 'edit' | 'read' | 'blockReason' | 'tell'>) {
  // The address is resolved against the page that holds the element, so the answer is a project
  // path whichever folder the page is in.
  async function findTarget(of: Layer) {
    const element = openSource(await read(fileOf(of))).find(of);
    const [kind, src] = [KINDS.get(element?.localName ?? ''), element && holderOf(element)?.getAttribute('src')];
    return kind && src ? { kind, path: pathFrom(fileOf(of), src) } : null;
  }

  // A string in `expected` is compared with the address exactly as written, an object by the path
  // that the address leads to.
  async function write(of: Layer, src: string, expected?: Expected, undo?: OneUndo, marks: FileMarks = {}) {
    const page = fileOf(of);
    // Filled in only when `change` runs and really replaces something. It stays undefined if the
    // file was the same already, and `write` then answers null.
    let was: { src: string; marks: FileMarks } | undefined;
    const change = (html: string) => {
      const source = openSource(html);
      const element = source.find(of);
      const holder = element && holderOf(element);
      if (!holder) throw new Refusal(`${FAILING}: ${of.label} was not found in ${page}`);
      const shown = holder.getAttribute('src')!;
      if (typeof expected === 'string' && expected !== shown)
        throw new Refusal(`${of.label} shows another file now, so it was left as it is`);
      if (typeof expected === 'object' && expected.path !== pathFrom(page, shown)) throw new Refusal(expected.changed);
      // Paths are compared rather than addresses, so two spellings of one file count as no change.
      if (pathFrom(page, shown) === pathFrom(page, src)) return html;
      // Names that the element lacks are kept as null, so that putting the marks back also removes
      // what was added since.
      was = { src: shown, marks: Object.fromEntries(FILE_MARKS.map((name) => [name, element.getAttribute(name)])) };
      // The address goes to the holder, perhaps a nested `source`, while the marks belong to the
      // element itself.
      source.setAttribute(holder, 'src', src);
      const label = was.marks[ATTRIBUTE.label];
      // With no marks given, only the label outlives the old file, in its plain form: "a.png (hen
      // removed)" becomes "a.png". Marks that are given win over this.
      const without = { [ATTRIBUTE.label]: label ? plainLabel(label) : null };
      for (const name of FILE_MARKS) source.setAttribute(element, name, { ...without, ...marks }[name] ?? null);
      return source.text();
    };
    // The import was given the same key, which ties the copied file and the changed page into one
    // step of undo.
    const together = undo && { coalesceKey: undo.key, coalesceMs: null };
    const saved = await edit({ ...editOfLayers(`Replace ${of.label}`, [of], change), ...together, failing: FAILING });
    return saved.status === 'saved' && was !== undefined ? { src, was } : null;
  }

  async function replace(of: Layer, choice: ReplaceChoice, expected?: Expected): ReturnType<typeof write> {
    const target = await findTarget(of);
    if (!target) throw new Refusal(`Couldn't find ${of.label} in the video to change`);
    // Asked again after the file picker, because the answer can change while that is open.
    const assertFree = () => {
      const blocked = blockReason();
      if (blocked !== null) throw new Refusal(blocked);
    };
    assertFree();
    const wrongKind = `Choose a ${target.kind === 'image' ? 'picture' : 'video'} to replace this one`;
    // A fresh key for each replacement keeps two of them in a row from being joined.
    const undo = { key: `replace:one-undo:${crypto.randomUUID()}`, label: `Replace ${of.label}` };
    if (choice === 'disk') {
      const [chosen] = await chooseFiles({ accept: `${target.kind}/*`, multiple: false });
      if (!chosen) return null;
      // An agent may have begun meanwhile, and the copy would stay without a use.
      assertFree();
      // `accept` only guides the picker, so the kind is tested here, before anything is copied
      // into the project.
      if (kindOf(chosen.name) !== target.kind) throw new Refusal(wrongKind);
      const { files, note } = await importFiles(projectId, [chosen], undo);
      if (note) tell(note);
      return files[0] === undefined ? null : write(of, addressFrom(fileOf(of), files[0]), expected, undo);
    }
    // Going back needs neither a check nor an import; the old marks are written along with the old
    // address.
    if (typeof choice === 'object' && choice.kind === 'before')
      return write(of, choice.src, expected, undefined, choice.marks);
    const state = await desktop.media.check(projectPath, choice, target.kind);
    if (state !== 'ready') throw new Refusal(NOT_READY[state]);
    // A plain path is in the project already, so nothing is imported and no undo key is needed.
    if (typeof choice === 'string') return write(of, addressFrom(fileOf(of), choice), expected);

    const { files } = await (choice.kind === 'library'
      ? desktop.media.libraryImport(projectPath, choice.sha, { undo })
      : desktop.assets.importDropped(projectPath, [choice.path], { undo, replacement: true }));
    if (files[0]?.kind !== target.kind) throw new Refusal(wrongKind);
    return write(of, addressFrom(fileOf(of), files[0].relPath), expected, undo);
  }

  return {
    /** Which file it shows, and of what kind; null where it shows none. */
    shownBy: findTarget,
    /** The project's files of the element's kind, and which it shows; null where it shows none, or nobody can tell. */
    async options(of: Layer): Promise<ReplaceOptions | null> {
      // If either request fails, the empty list leaves both names undefined, which leads to null
      // below.
      const [target, media] = await Promise.all([findTarget(of), desktop.media.list(projectPath)]).catch(() => []);
      if (!target || !media) return null;
      return { current: target.path, files: media.filter(({ kind, missing }) => kind === target.kind && !missing) };
    },
    /** Answers the new address, and what it was before; null where nothing was replaced. */
    apply: (of: Layer, choice: ReplaceChoice, expected?: Expected) =>
      replace(of, choice, expected).catch((failure: unknown) => {
        // A refusal carries its own sentence for the user; other failures get the general one.
        fail(tell, failure, isRefusal(failure) ? undefined : FAILING);
        return null;
      }),
  };
}

/**
 * An element's own `src` comes before that of a nested `source`; where neither exists the answer
 * is null.
 */
const holderOf = (element: HtmlElement) =>
  element.hasAttribute('src') ? element : element.querySelector('source[src]');
