/*
 * Gives a generated clip a new background through the app's own menus and checks the price shown,
 * the film written, the sum booked and the undo. The house has to be open before the app starts,
 * because its address goes into the app's environment. The project is written in the prepare step,
 * as no ready film is copied. The test holds on to one text of index.html, read before the change,
 * and compares the file with it at the end.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { type AppInTab, openAppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
const film = `<!doctype html><style>.clip { position: absolute; inset: 0; width: 100%; height: 100% }</style>
<div id="root" data-composition-id="main" data-start="0" data-duration="2" data-width="320" data-height="180">
<video id="talk" class="clip" data-vna-id="t1" src="assets/talk.mp4" data-start="0" data-duration="2" data-track-index="1" muted playsinline></video>
</div>`;

beforeAll(async () => {
  house = await openHouse({ scale: 0.25 });
  app = await openAppInTab(
    {},
    {
      env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' },
      async prepare(projects) {
        const folder = join(projects, 'Talk');
        await mkdir(join(folder, 'assets'), { recursive: true });
        await writeFile(join(folder, 'project.json'), JSON.stringify({ name: 'Talk' }));
        await writeFile(join(folder, 'index.html'), film);
        // A red box on green: 80 wide from x=120, so its middle is at 160, half of 320, and 40 +
        // 140 = 180 puts it on the lower edge. The clip lasts three seconds, so the film's two
        // seconds do not run out of picture.
        const person = 'drawbox=x=120:y=40:w=80:h=140:c=red:t=fill';
        const clip = ['-f', 'lavfi', '-i', `color=0x00b140:s=320x180:r=12:d=3,${person}`, '-pix_fmt', 'yuv420p'];
        await runFfmpeg([...clip, join(folder, 'assets/talk.mp4')]);
      },
    },
  );
});
afterAll(async () => {
  await app?.close();
  await house.close();
});

test('a clip gets a new background at the price that was shown, and one undo takes all of it back', async () => {
  const page = app.page();
  const written = () => readFileSync(join(app.projects, 'Talk/index.html'), 'utf8');
  await page.getByRole('main').getByRole('listitem').filter({ hasText: 'Talk' }).getByRole('button').first().click();
  await page.locator('[data-clip]').first().click();
  const before = await vi.waitFor(() => {
    expect(written()).toContain('data-vna-id="t1"');
    return written();
  });
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2, { button: 'right' });
  await page.getByRole('menuitem', { name: 'Replace background…' }).click();
  await page.getByRole('textbox', { name: 'What shall be behind them' }).fill('A harbour at dawn');
  // Five seconds of video, the shortest that is made, and two of cutting the person out.
  await page.locator('[data-new-background]').getByText('440 credits').waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('New background added under the clip').waitFor();
  // The order in the pattern matters: the background stands before the clip in the file. The s
  // flag lets the dots run across line breaks.
  expect(written()).toMatch(
    /id="talk-background".*src="assets\/A%?.*id="talk".*src="assets\/talk-background-removed\.webm"/s,
  );
  const ledger = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string; usd: number }[];
  // The 440 credits shown above are matched by 0.44 dollars here, a thousand credits to the
  // dollar. The entries are summed, so it does not matter how many there are.
  expect(ledger.reduce((sum, { usd }) => sum + usd, 0)).toBeCloseTo(0.44);

  await page.getByRole('button', { name: 'Undo' }).first().click();
  await vi.waitFor(() => expect(written()).toBe(before), 60_000);
});
