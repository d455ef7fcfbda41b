/*
 * Hands createSharedSignatures a walk whose promises the test settles by hand, so that it decides
 * when each walk ends and can count those that were started.
 */
import { expect, test } from 'vitest';
import { createSharedSignatures } from './sharedSignatures.ts';

test('all who ask while a walk runs share the next one; a walk that fails leaves nothing behind', async () => {
  const walks: { settle: (signature: string) => void; fail: (failure: Error) => void }[] = [];
  const here = () => new Promise<string>((settle, fail) => walks.push({ settle, fail }));
  const signatureOf = createSharedSignatures(here);
  const first = signatureOf('film');
  const later = Array.from({ length: 5 }, () => signatureOf('film'));
  const other = signatureOf('other');
  // The five later calls have started nothing: these are the first walk of 'film' and the one of
  // 'other'.
  expect(walks).toHaveLength(2);
  walks[0]!.fail(new Error('gone'));
  await expect(first).rejects.toThrow('gone');
  await expect.poll(() => walks.length).toBe(3);
  walks[1]!.settle('o');
  walks[2]!.settle('b');
  expect(await Promise.all([...later, other])).toEqual(['b', 'b', 'b', 'b', 'b', 'o']);
  void signatureOf('film');
  expect(walks).toHaveLength(4);
});
