/*
 * Checks which typed spring bounces the ease editor hands on, and what its field shows afterwards.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { EaseEditor } from './EaseEditor.tsx';

afterEach(cleanup);

test.each([
  { why: 'a bounce that no spring has is not taken', typed: '1.5', shown: '0.35', eases: [] },
  { why: 'another one is', typed: '0,5', shown: '0.35', eases: [['spring(0.5)']] },
])('$why', ({ typed, shown, eases }) => {
  const change = vi.fn();
  render(<EaseEditor title="Opacity" ease="spring(0.35)" onChange={change} />);
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Spring bounce' });
  fireEvent.change(field, { target: { value: typed } });
  fireEvent.blur(field);
  expect(change.mock.calls).toEqual(eases);
  // The ease passed in stays spring(0.35) throughout, so the field returns to 0.35 even after 0,5
  // was taken.
  expect(field.value).toBe(shown);
});
