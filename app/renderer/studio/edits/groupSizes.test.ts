import { expect, test } from 'vitest';
import { giveSizesBack, keepOwnSizes, type SizedMember } from './groupSizes.ts';

const title = (style: string) => `<h1 data-vna-id="t" style="${style}">Hi</h1>`;

test.each<{ why: string; own: string; stretched?: SizedMember['stretched']; width?: string; after: string }>([
  { why: 'words take the room they need again', own: 'top: 0', after: 'top: 0' },
  { why: 'a share of the parent comes back', own: 'top: 0; width: 50%', after: 'top: 0; width: 50%' },
  {
    why: 'what hung between two sides keeps its size',
    own: 'top: 0',
    stretched: ['width'],
    after: 'top: 0; width: 200px',
  },
  { why: 'so does what was resized in the group', own: 'top: 0', width: '90px', after: 'top: 0; width: 90px' },
])('$why', ({ own, stretched = [], width = '200px', after }) => {
  const grouped = `<div id="g">${title(`top: 0; width: ${width}; height: 40px`)}</div>`;
  const kept = keepOwnSizes(grouped, 'g', title(own), [{ vnaId: 't', box: { width: 199.5, height: 40 }, stretched }]);
  expect(giveSizesBack(kept, { id: 'g' }).replace(';"', '"')).toContain(title(after));
});
