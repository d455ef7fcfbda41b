import { act, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';
import { useAskedItem } from './useAskedItem.ts';

test('what was asked for stands out until the person leaves, also when they came from another part', () => {
  const Part = () => useAskedItem() ?? 'nothing';
  const Shelf = () => {
    const section = useShelfSection((shelf) => shelf.section);
    // The key mounts a new Part for each section, so the hook's cleanup for the old one runs.
    return <Part key={section} />;
  };
  const { container } = render(<Shelf />);
  const go = (to: Partial<ReturnType<typeof useShelfSection.getState>>) => {
    act(() => useShelfSection.setState(to));
    return container.textContent;
  };
  expect(go({ section: 'catalogue', item: 'a piece' })).toBe('a piece');
  expect(go({ section: 'captions', item: 'a look' })).toBe('a look');
  // No item is given, so 'a look' is still in the store until the leaving part clears it.
  expect(go({ section: 'catalogue' })).toBe('nothing');
});
