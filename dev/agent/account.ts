import { randomUUID } from 'node:crypto';
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

/** What an installed stand-in remembers: its version, and whether somebody is signed in. */
export function openAccount(state: string | undefined) {
  const [signedIn, version] = [join(state ?? '', 'signed-in'), join(state ?? '', 'version')];
  return {
    signedIn: !state || existsSync(signedIn),
    update: () => state && writeFileSync(version, '9.9.9\n'),
    signOut: () => state && rmSync(signedIn, { force: true }),
    /** As real agents do it: the page's address, then a code from there, or a code to confirm there. */
    async signIn(name: string): Promise<boolean> {
      const mark = randomUUID().slice(0, 8);
      if (name === 'copilot') {
        console.log('To authenticate, visit https://signin.example/device and enter the code ABCD-1234');
        await new Promise((done) => setTimeout(done, 4000));
      } else {
        console.log(`If the browser didn't open, visit: https://signin.example/authorize?client=${name}&state=${mark}`);
        process.stdout.write('Paste code here if prompted > ');
        const [pasted] = await new Promise<string[]>((done) => {
          const lines = createInterface({ input: process.stdin });
          lines.once('line', (line) => done([line]));
          lines.once('close', () => done([]));
        });
        if (!pasted || (pasted.includes('#') && !pasted.endsWith(`#${mark}`))) {
          console.error('Login failed: that code is not valid.');
          return false;
        }
      }
      if (state) writeFileSync(signedIn, '');
      console.log('Login successful.');
      return true;
    },
  };
}
