/*
 * Checks that the handlers object survives new function bodies but not a new scope.
 */
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useStableHandlers } from './useStableHandlers.ts';

test('handlers keep their identity within a scope, and one kept from the scope before stays with its own', () => {
  const { result, rerender } = renderHook(({ scope, words }) => useStableHandlers({ commit: () => words }, scope), {
    initialProps: { scope: 'title', words: 'to the title' },
  });
  const first = result.current;
  rerender({ scope: 'title', words: 'to the title, later' });
  expect(result.current).toBe(first);
  rerender({ scope: 'logo', words: 'to the logo' });
  // `first` was made under 'title': its wrapper reads the latest handlers of that scope, so the
  // 'logo' render does not reach it.
  expect([first.commit(), result.current.commit()]).toEqual(['to the title, later', 'to the logo']);
});
