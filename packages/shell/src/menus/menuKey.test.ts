/*
 * Checks the spelling menuKey gives for the same key on a Mac and elsewhere. The platform is
 * passed in for both cases, so the outcome does not depend on the computer that runs the tests.
 */
import { expect, test } from 'vitest';

import { menuKey } from './menuKey.ts';

test.each([
  {
    why: 'the command key is Control here',
    key: 'CommandOrControl+Shift+p',
    here: 'Command+Shift+P',
    onMac: 'Command+Shift+P',
  },
  { why: 'Control itself is another key on a Mac', key: 'Ctrl+F', here: 'Command+F', onMac: 'Control+F' },
  {
    why: 'the order of the held keys does not matter',
    key: 'Shift+Alt+Left',
    here: 'Alt+Shift+ArrowLeft',
    onMac: 'Alt+Shift+ArrowLeft',
  },
  {
    why: 'plus is a word, since it parts the words',
    key: 'CmdOrCtrl+Plus',
    here: 'Command+Plus',
    onMac: 'Command+Plus',
  },
])('$why', ({ key, here, onMac }) => {
  expect([menuKey(key, false), menuKey(key, true)]).toEqual([here, onMac]);
});
