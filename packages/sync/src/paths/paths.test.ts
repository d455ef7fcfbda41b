/*
 * Holds the path rules to fixed examples: single paths against the policy, lists of paths against
 * the spelling register, and pairs of names against the comparison key.
 */
import { expect, test } from 'vitest';
import { checkSyncedPath, PathPolicyError, portableFiles } from './pathPolicy.ts';
import { createSpellingRegister, noteFile } from './spellings.ts';
import { comparisonKey } from './unicode.ts';

/**
 * Joins code, rule and visible character, as in "excluded_path hidden", so one string checks all
 * three. Undefined means that nothing was thrown.
 */
function codeOf(work: () => unknown): string | undefined {
  try {
    work();
    return undefined;
  } catch (failure) {
    if (!(failure instanceof PathPolicyError)) throw failure;
    return [failure.code, failure.rule, failure.character].filter(Boolean).join(' ');
  }
}

// Some paths break several rules, and the expected code also fixes which check comes first. The
// repeated "a/" makes 1001 bytes with a leading slash, yet length is reported. 128 times "ä" is
// 256 bytes, one over the limit for a name.
test.each([
  ['assets/Ein Café 😀.mp4', undefined],
  ['.media/manifest.jsonl', undefined],
  ['', 'path_empty'],
  ['a\u0007b', 'path_invalid_character'],
  ['what?.mp4', 'path_invalid_character ?'],
  ['\u{1fae9}.png', 'path_unassigned_code_point'],
  ['\ud800.png', 'path_unassigned_code_point'],
  ['Cafe\u0301.mp4', 'path_not_nfc'],
  [`/${'a/'.repeat(500)}`, 'path_too_long'],
  ['/etc/passwd', 'path_not_relative'],
  ['a//b', 'path_empty_segment'],
  ['a/../../b', 'path_dot_segment'],
  ['ä'.repeat(128), 'segment_too_long'],
  ['a./b', 'segment_trailing_dot_or_space'],
  ['assets/Nul.mp4', 'reserved_name'],
  ['GIT~1/hooks/post-checkout', 'segment_short_name'],
  ['INDEX.html', 'reserved_path_alias'],
  ['.Git/config', 'excluded_path hidden'],
  ['assets/.g\u200cit/config', 'excluded_path hidden'],
  ['Node_Modules/a.js', 'excluded_path foreign-folder'],
  ['project.json', 'excluded_path manifest'],
])('%j travels unless it would be another name somewhere', (path, code) => {
  expect(codeOf(() => checkSyncedPath(path))).toBe(code);
  expect(portableFiles([{ path }])).toHaveLength(code === undefined ? 1 : 0);
});

// File and folder of one name are tried in both orders, because each is looked up in the other's
// set.
test.each([
  { paths: ['assets/a.png', 'assets/b.png', 'index.html'], code: undefined },
  { paths: ['a.png', 'a.png'], code: 'duplicate_path' },
  { paths: ['Straße.png', 'STRASSE.png'], code: 'path_collision' },
  { paths: ['Assets/a.png', 'assets/b.png'], code: 'path_collision' },
  { paths: ['a', 'a/b'], code: 'file_directory_collision' },
  { paths: ['a/b', 'a'], code: 'file_directory_collision' },
])('$paths beside each other: $code', ({ paths, code }) => {
  const register = createSpellingRegister();
  expect(codeOf(() => paths.forEach((path) => noteFile(register, path)))).toBe(code);
});

// "ẞ" needs the second folding: the first gives "ß", the next "ss". Sigma at the end of a word
// matches because letters are folded one at a time.
test.each([
  ['ΣΑΣ', 'σας'],
  ['ẞ', 'ss'],
  ['Å', 'A\u030a'],
  ['ᾳ', 'ΑΙ'],
])('%s and %s have one key', (one, other) => {
  expect(comparisonKey(one)).toBe(comparisonKey(other));
});
