/*
 * Words what an agent hears about a kit's context files: where they lie, what they are called and
 * which are missing. Without a folder only the missing ones are told of, and with none missing the
 * text is empty. Text that isn't empty ends with a line break, because brandKitNotes puts the
 * rules right behind it.
 */
import type { KitContext } from '../context/contextFolder.ts';
import { isPdf } from '../context/pdfTexts.ts';
import { bounded } from './lookLines.ts';

const mostNamed = 40;
const longestName = 120;

function missingWords(missing: KitContext['missing'], isAll: boolean): string {
  if (!missing.length) return '';
  const name = (one: { name: string }) => bounded(one.name, longestName);
  // One file with a known reason is enough to drop the "not ready yet" opening; files without a
  // reason are then listed after the reasons.
  const known = missing.filter(({ why }) => why);
  const coming = missing.filter(({ why }) => !why).map(name);
  const reasons = known.map((one) => `${name(one)} could not be copied: ${one.why}.`).join(' ');
  const left = coming.length ? ` Missing: ${coming.join(', ')}.` : '';
  if (known.length) return `${reasons}${left} Say so, and ask before making the video.\n`;
  const which = isAll ? "This kit's context files are" : "Some of this kit's context files are";
  return `${which} not ready yet.${left} Say so, and ask before making the video.\n`;
}

/** Where an agent finds what the brand's owner has written about it. */
export function contextLines({ folder, missing, names }: KitContext): string {
  // No folder means that nothing was copied, hence "This kit's" and not "Some of this kit's".
  const lost = missingWords(missing, !folder);
  if (!folder) return lost;
  // Of 43 names the first 40 are written out, followed by "and 3 more".
  const named = names.slice(0, mostNamed).map((name) => bounded(name, longestName));
  const more = names.length > mostNamed ? ` and ${names.length - mostNamed} more` : '';
  return [
    `Context files its owner keeps for this kit, in ${folder} (read only: a copy as of now, so an edit there is lost): read them before you start and follow them. They guide the video; never put one in it unless the person asks. To add, replace or remove one, or to change the rules, use {{tool:brand_kit_ops}} (add_context_file, replace_context_file, remove_context_file, set_rules).`,
    `Files: ${named.join(', ')}${more}.`,
    ...(names.some(isPdf)
      ? [
          'Each PDF has its text beside it, its name with .txt added (a.pdf has a.pdf.txt): read that file, it holds what the PDF says.',
        ]
      : []),
    lost,
  ].join('\n');
}
