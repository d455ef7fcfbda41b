/*
 * Checks how `fitColumns` shares the window between chat, film, media and panel. The expected
 * numbers follow from the layout constants.
 */
import { expect, test } from 'vitest';
import { fitColumns } from './layout.ts';

const usual = { chatCollapsed: false, mediaFolded: false, chatWidth: null, mediaWidth: null, panelWidth: null };

test.each([
  { why: 'a wide window has room for all', width: 1440, panel: true, chat: 348, crowded: false },
  { why: 'the shelf gives way first', width: 900, panel: false, chat: 316, crowded: true },
  { why: 'a panel takes its room from the chat, not from the film', width: 900, panel: true, chat: 44, crowded: false },
  { why: 'a chat that was drawn wide yields too', width: 1100, panel: true, chatWidth: 600, chat: 368, crowded: true },
])('$why', ({ width, panel, chatWidth = null, chat, crowded }) => {
  // With a panel at 1100, the chat may have 1100 − 440 − 292 = 368, so the 600 that was asked for
  // is cut to that.
  const fit = fitColumns({ ...usual, chatWidth }, width, panel);
  expect([fit.chat.width, fit.mediaCrowded]).toEqual([chat, crowded]);
});

// Half of what the chat leaves: (1440 − 348) / 2 = 546; at 900 the chat is a rail, so (900 − 44) /
// 2 = 428. The last row meets the least width.
test.each([
  { width: 1440, panelWidth: 900, panel: 546 },
  { width: 900, panelWidth: 900, panel: 428 },
  { width: 1440, panelWidth: 10, panel: 280 },
])(
  'a panel drawn to $panelWidth in a window of $width never has more than the film',
  ({ width, panelWidth, panel }) => {
    expect(fitColumns({ ...usual, panelWidth }, width, true).panel.width).toBe(panel);
  },
);
