// `node dev/fonts/makeCatalogue.mjs`: brings the list of Google Fonts that ships with the app up to date.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

const target = join(import.meta.dirname, '../../app/resources/google-fonts/families.json.gz');
const folder = mkdtempSync(join(tmpdir(), 'google-fonts-'));
const run = (program, ...args) => execFileSync(program, args, { cwd: folder, encoding: 'utf8' }).trim();
try {
  run('tar', 'xzf', run('npm', 'pack', '--silent', 'google-font-metadata'));
  const read = (name) => JSON.parse(readFileSync(join(folder, 'package/data', name), 'utf8'));
  const licences = read('licenses.json');
  /** The source tells it for each file of the family anew, with the file's name behind it. */
  const once = (notice = '') => [...new Set(notice.split(/ \S+\.(?:ttf|otf)(?:: |$)/).filter(Boolean))].join('\n');
  const nameOf = (type = '') => (/apache/i.test(type) ? 'Apache' : /ubuntu/i.test(type) ? 'UFL' : 'OFL');
  const families = Object.fromEntries(
    Object.entries(read('google-fonts-v1.json')).map(([id, { family, variants }]) => {
      const files = Object.entries(variants).flatMap(([weight, styles]) =>
        Object.keys(styles).map((style) => (style === 'italic' ? `${weight}i` : weight)),
      );
      const { license, original, authors } = licences[id] ?? {};
      return [family, { files, license: nameOf(license?.type), header: once(original ?? authors?.copyright) }];
    }),
  );
  writeFileSync(target, gzipSync(JSON.stringify(families), { level: 9 }));
  console.log(`${Object.keys(families).length} families`);
} finally {
  rmSync(folder, { recursive: true });
}
