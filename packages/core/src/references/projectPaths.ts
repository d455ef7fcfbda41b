/** How the addresses in a page, style sheet or script lead to files of the project, and how they are written. */

/** Wherever a page lies in its project, it is loaded from the project's folder, and so are the addresses in it. */
export const PROJECT = '';

/** Neither an absolute address, nor one with a scheme, nor a mere fragment. */
export function isRelativeReference(reference: string): boolean {
  return reference !== '' && !/^(?:[a-z][a-z\d+.-]*:|[/\\#?])/i.test(reference);
}

export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

/** A project path without "." and ".." steps; null where it leads out of the project. */
export function resolveProjectPath(folder: string, path: string): string | null {
  const steps: string[] = [];
  for (const step of `${folder}/${path}`.split('/')) {
    if (step === '..') {
      if (steps.pop() === undefined) return null;
    } else if (step !== '' && step !== '.') steps.push(step);
  }
  return steps.join('/');
}

/** An address as the name of a file. A "%" that begins no escape stands for itself. */
export function decodePath(path: string): string {
  return path.replaceAll(/(?:%[\da-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      return escapes;
    }
  });
}

const WRITTEN_SIGNS: Readonly<Record<string, string>> = { amp: '&', quot: '"', apos: "'", '#39': "'" };

/** A page in which every file's name is found as the disk has it, however its addresses are written. */
export const withPlainNames = (page: string): string =>
  decodePath(page.replaceAll(/&(amp|quot|apos|#39);/g, (_, name: string) => WRITTEN_SIGNS[name]!));

export interface AddressBase {
  /** The folder of the file in which the address stands. */
  folder: string;
  /** Whether the project has such a file. Without it every address leads where it leads first. */
  has?: ((path: string) => boolean) | undefined;
  /** Scenes are named from the project's folder, and only where there is none from that of the page. */
  fromProject?: boolean;
}

export interface FileOfAddress {
  path: string;
  isThere: boolean;
  /** The folder that it was found from. */
  base: string;
}

/**
 * The project file that an address means; null for one that leads elsewhere. Many pages name their files from the
 * project's folder: those are found too, where no file lies at the same way from the page's own.
 */
export function fileOfAddress(address: string, { folder, has, fromProject }: AddressBase): FileOfAddress | null {
  const plain = address.trim().replace(/[?#][^]*$/, '');
  // Some scripts fill in a page's addresses.
  if (!isRelativeReference(plain) || /^\{|\$\{/.test(plain)) return null;
  const candidates = (fromProject ? ['', folder] : [folder, '']).flatMap((base) => {
    const written = resolveProjectPath(base, plain);
    const path = resolveProjectPath(base, decodePath(plain));
    if (path === null || written === null) return [];
    return [...new Set([path, written])].map((one) => ({ path: one, base }));
  });
  const found = has && candidates.find(({ path }) => has(path));
  const [first] = candidates;
  return found ? { ...found, isThere: true } : first ? { ...first, isThere: false } : null;
}

/** The file that a `data-composition-src` mounts in a page; null for one outside the project. */
export const scenePathOf = (source: string, page: string, has?: (path: string) => boolean): string | null =>
  fileOfAddress(source, { folder: folderOf(page), has, fromProject: true })?.path ?? null;

/** `FoundAddress` tells what they mean. */
export interface Addressing {
  address: string;
  isLoose?: boolean;
  isBeginning?: boolean;
  fromProject?: boolean;
}

/**
 * An address that leads to the file which `settle` gives for its own, from the folder that it gives; the address itself
 * where it leads there already, or to no file. It keeps the way it is written in, its query and its fragment.
 */
export function leadTo(
  { address, isLoose, isBeginning, fromProject }: Addressing,
  { folder, has }: Omit<AddressBase, 'fromProject'>,
  settle: (file: FileOfAddress) => { path: string; base: string; isPath?: boolean },
): string {
  // Where a script completes the address, only its folder is known.
  const known = isBeginning ? address.slice(0, address.lastIndexOf('/') + 1) : address;
  const hasIt = has && isBeginning ? (path: string) => has(`${path}/`) : has;
  const file = fileOfAddress(known, { folder, has: hasIt, ...(fromProject && { fromProject }) });
  if (!file || file.path === '' || (isLoose && !file.isThere)) return address;
  const { path, base, isPath } = settle(file);
  const [plain = ''] = known.trim().split(/[?#]/, 1);
  if ([plain, decodePath(plain)].some((written) => resolveProjectPath(base, written) === path)) return address;
  const now = isPath ? path : escapeLike(plain, relativePath(base, path));
  return now + (isBeginning ? `/${address.slice(known.length)}` : address.trim().slice(plain.length));
}

function escapeLike(plain: string, steps: string): string {
  const escaped = /%[\da-f]{2}/i.test(plain) ? encodeURI(steps) : steps.replaceAll('%', '%25');
  const written = escaped.replaceAll(/[#?"']/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);
  // What stands before a colon would be read as a scheme.
  const needsDot = !written.startsWith('../') && (plain.startsWith('./') || /^[^/]*:/.test(written));
  return (needsDot ? './' : '') + written;
}

function relativePath(folder: string, path: string): string {
  const from = folder.split('/').filter(Boolean);
  const to = path.split('/');
  while (from.length > 0 && from[0] === to[0]) {
    from.shift();
    to.shift();
  }
  return [...from.map(() => '..'), ...to].join('/');
}

/** Answers for files, and, with a slash at the end, for folders. */
export function filesAndFolders(files: Iterable<string>): (path: string) => boolean {
  const known = new Set<string>();
  for (const file of files) {
    known.add(file);
    for (
      let at = file.lastIndexOf('/');
      at > 0 && !known.has(file.slice(0, at + 1));
      at = file.lastIndexOf('/', at - 1)
    )
      known.add(file.slice(0, at + 1));
  }
  return (path) => known.has(path);
}
