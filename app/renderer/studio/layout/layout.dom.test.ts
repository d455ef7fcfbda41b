import { expect, test } from 'vitest';
import { fitColumns } from './layout.ts';

const usual = { chatCollapsed: false, mediaFolded: false, chatWidth: null, mediaWidth: null };

test.each([
  { why: 'a wide window has room for all', width: 1440, panel: true, chat: 348, crowded: false },
  { why: 'the shelf gives way first', width: 900, panel: false, chat: 316, crowded: true },
  { why: 'a panel takes its room from the chat, not from the film', width: 900, panel: true, chat: 44, crowded: false },
  { why: 'a chat that was drawn wide yields too', width: 1100, panel: true, chatWidth: 600, chat: 368, crowded: true },
])('$why', ({ width, panel, chatWidth = null, chat, crowded }) => {
  const fit = fitColumns({ ...usual, chatWidth }, width, panel);
  expect([fit.chat.width, fit.mediaCrowded]).toEqual([chat, crowded]);
});
