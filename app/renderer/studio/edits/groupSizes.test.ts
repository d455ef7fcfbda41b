/*
 * Takes one title into a group and out again: `keepOwnSizes` notes its old sizes on the group, and
 * `giveSizesBack` must restore them unless the title was moved or resized meanwhile.
 */
import { expect, test } from 'vitest';
import { giveSizesBack, keepOwnSizes, type SizedMember } from './groupSizes.ts';

const title = (style: string) => `<h1 data-vna-id="t" style="${style}">Hi</h1>`;

const HUNG = 'top: 0; left: 10%; right: 10%';

// `own` is the style before grouping, `now` the one found when the group is dissolved.
test.each<{ why: string; own: string; stretched?: SizedMember['stretched']; now?: string; after: string }>([
  { why: 'words take the room they need again', own: 'top: 0', after: 'top: 0; left: 25px; right: auto' },
  { why: 'a share of the parent comes back', own: 'width: 50%', after: 'top: 0; left: 25px; right: auto; width: 50%' },
  { why: 'what hung between two sides does so again', own: HUNG, stretched: ['width'], after: HUNG },
  { why: 'also by the rules of a sheet', own: '', stretched: ['width'], after: 'top: 0' },
  {
    why: 'but keeps its size where it was moved',
    own: HUNG,
    stretched: ['width'],
    now: 'left: 60px; right: auto; width: 200px',
    after: 'top: 0; left: 60px; right: auto; width: 200px',
  },
  {
    why: 'so does what was resized in the group',
    own: 'top: 0',
    now: 'width: 90px',
    after: 'top: 0; width: 90px',
  },
])('$why', ({ own, stretched = [], now = 'left: 25px; right: auto; width: 200px', after }) => {
  const member = title(`top: 0; ${now}; height: 40px`);
  // The width of 199.5 is rounded up to 200px, which is why an untouched member says 200px. One
  // that says 90px counts as resized, and a left of 60px instead of 25 as moved.
  const box = { left: 25, top: 0, width: 199.5, height: 40 };
  const grouped = keepOwnSizes(`<div id="g">${member}</div>`, 'g', title(own), [{ vnaId: 't', box, stretched }]);
  expect(giveSizesBack(member, grouped, { id: 'g' })).toBe(title(after));
});
