/**
 * Which names travel between computers. The service judges by the same rules: whoever changes one changes what stored
 * snapshots may hold.
 */

export const limits = {
  /** These may be named to the person; other characters that cannot travel are not to be seen. */
  forbiddenCharacters: ['<', '>', ':', '"', '|', '?', '*', '\\'],
  /** Whole paths and single names, in UTF-8. A project's own folder needs room before them. */
  maxPathBytes: 900,
  maxSegmentBytes: 255,
};

// oxlint-disable-next-line no-control-regex
export const invalidCharacter = /[\u0000-\u001f\u007f-\u009f<>:"|?*\\]/;

/** Devices of Windows, which no file can be named after there, whatever its ending. */
export const reservedSegment = /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³]) *(?:\.|$)/;

/** The first name of a path, by its key, and the only spelling of it that the app reads. */
export const canonicalRoots = new Map(['index.html', '.media', '.vantoraignore'].map((name) => [name, name]));

export interface PathRule {
  /** Over a path of comparison keys. */
  pattern: RegExp;
  rule: { id: string; action: 'accept' | 'reject' };
}

const accept = (id: string, pattern: RegExp): PathRule => ({ pattern, rule: { id, action: 'accept' } });
const reject = (id: string, pattern: RegExp): PathRule => ({ pattern, rule: { id, action: 'reject' } });

/** The first that matches decides. */
export const sendRules: PathRule[] = [
  accept('media-records', /^\.media\//),
  accept('ignore-rules', /^\.vantoraignore$/),
  // Passwords, repositories, the app's own records, and settings by which other programs run code.
  reject('hidden', /(?:^|\/)\./),
  reject('foreign-folder', /(?:^|\/)(?:node_modules|__pycache__|\$recycle\.bin)(?:\/|$)/),
  reject('system-file', /(?:^|\/)(?:thumbs\.db|desktop\.ini)$/),
  // Name and origin of this computer's copy.
  reject('manifest', /^(?:project|vantora|meta)\.json$/),
  accept('any', /^/),
];

/** For what the service holds already: an older rule may have let more in. What is installed is judged anew. */
export const storedRules: PathRule[] = [accept('any', /^/)];

/** Windows also finds a folder by a short name, as ".git" by "GIT~1": those of the names above, and their first letters. */
export const shortNameStems = ['git', 'vantor', 'claude', 'codex', 'agents', 'openco', 'github', 'vscode', 'node_m'];
