/*
 * Mounts a bare list around the visit hook and checks the single usage line it leaves behind. A
 * stub on `globalThis.desktop` collects the reported lines, so the test can assert silence during
 * the visit and one line after unmounting.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useSurfaceVisit } from '@vantora/kit/surfaces/useSurfaceVisit.ts';
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { useEffect, useRef } from 'react';
import { expect, test } from 'vitest';
import { openVisit } from './surfaceVisits.ts';

function List({ names }: { names?: string[] }) {
  const list = useRef<HTMLUListElement>(null);
  const outcome = names?.length ? 'content' : 'empty';
  const visit = useSurfaceVisit({ open: openVisit, surface: 'films', ready: names !== undefined, outcome });
  useEffect(() => {
    visit(list.current);
    return () => visit(null);
  }, [visit]);
  return <ul ref={list} />;
}

test('a list that fills while it is shown has had one visit, which is told when it goes', async () => {
  const lines: string[] = [];
  globalThis.desktop = { usage: { reportUsageLine: (line: string) => lines.push(line) } } as unknown as Desktop;
  const { rerender } = render(<List />);
  // The first render has no names, so the list is not ready; then the outcome goes from `empty` to
  // `content`, and only the last one is reported.
  for (const names of [[], ['Harbour']]) rerender(<List names={names} />);
  fireEvent.scroll(screen.getByRole('list'));
  expect(lines).toEqual([]);
  cleanup();
  await expect.poll(() => lines).toEqual([expect.stringMatching(/^surface_visited:films:content:\d+:1:\d+$/)]);
});
