/*
 * Steers the player by seek, play and load, and checks what the browser really shows. The frame
 * numbers of footage and timeline are read from screenshots, so a picture that lags behind is
 * noticed even when the reported time is right. Some films bring scripts that make footage slow,
 * keep the film busy or take the focus. Events are read from told and ends, which live in the
 * player's page.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { film, FOOTAGE, FPS, usePlayerPages, shownNumbers } from './film.testkit.ts';

const openPlayer = usePlayerPages();

/** Asks for a time and waits until the frame says that its picture is on the screen. */
const seek = (tab: Page, seconds: number) =>
  tab.evaluate(
    (time) =>
      new Promise<void>((resolve) => {
        // Subscribed before the seek so that the event cannot be missed, and stopped at the first
        // one so that later seeks do not call it.
        const stop = player.on('seeked', () => {
          stop();
          resolve();
        });
        player.seek(time);
      }),
    seconds,
  );

test('a seek shows exactly the frame of that time, in footage and timeline alike', async () => {
  const tab = await openPlayer(await film());
  // Steps and leaps, both ways. Frame 15 is where the footage begins, at 0.5 s, and 179 is the
  // last of the 6 s.
  for (const frame of [75, 16, 75, 112, 179, 15, 60, 61, 62, 59]) {
    await seek(tab, frame / FPS);
    // The footage is (1 - 0.5) * 30 = 15 frames ahead, so film frame 75 goes with its picture 90.
    const footage = frame + (FOOTAGE.mediaStart - FOOTAGE.start) * FPS;
    expect(await shownNumbers(tab)).toEqual({ film: frame, footage });
  }
});

test('footage that is slow to find its picture shows the exact one of the host meanwhile', async () => {
  // Its first seek takes long, and its later ones never end.
  const slow = `
    const video = document.querySelector('video');
    const { get } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'seeking');
    const shown = video.requestVideoFrameCallback.bind(video);
    video.requestVideoFrameCallback = (tell) => shown((...frame) => __vna.setTimeout(tell, 100, ...frame));
    Object.defineProperty(video, 'seeking', { get: () => window.isStuck || get.call(video) });`;
  const tab = await openPlayer(await film('', slow));
  await seek(tab, 2);
  // Set only after the first seek has ended. From here on the video claims to be seeking forever,
  // so it never reports an arrival.
  await tab.frames()[1]!.evaluate('window.isStuck = true');
  for (const frame of [61, 62, 70, 62]) {
    await tab.evaluate((time) => player.seek(time), frame / FPS);
    const footage = frame + (FOOTAGE.mediaStart - FOOTAGE.start) * FPS;
    await expect.poll(() => shownNumbers(tab)).toEqual({ film: frame, footage });
  }
});

test('what a script moves from frame to frame is as far as its moment, also after a way back', async () => {
  const counter = `
    const counter = document.querySelector('output');
    requestAnimationFrame(function count() {
      counter.value = Number(counter.value) + 1;
      requestAnimationFrame(count);
    });`;
  const tab = await openPlayer(await film('<output></output>', counter));
  const counted = (seconds: number) =>
    expect
      .poll(async () => {
        const shown = tab.frames().at(-1)!.locator('output');
        return { moment: (await shownNumbers(tab)).film, count: Number(await shown.textContent()) };
      })
      .toEqual({ moment: seconds * FPS, count: before + seconds * 60 });
  // The script may have counted while the film was loading, so the start is measured first. From
  // there 60 steps belong to each second: at 3 the count is 180 higher, and going back to 1 brings
  // it down to 60 above the start.
  const before = Number(await tab.frames()[1]!.locator('output').textContent());
  for (const seconds of [2, 3, 1]) {
    await tab.evaluate((time) => player.seek(time), seconds);
    await counted(seconds);
  }
  await tab.evaluate(() => player.play());
  await tab.waitForFunction(() => player.playhead.time() > 2);
  await tab.evaluate(() => player.pause());
  const { film: frame } = await shownNumbers(tab);
  await counted(frame / FPS);
});

test('footage, timeline and reported time keep step while the film plays, and it ends once', async () => {
  const tab = await openPlayer(await film());
  await tab.evaluate(() => player.play());
  await tab.waitForFunction(() => player.playhead.time() > 1.5);
  for (let reading = 0; reading < 6; reading += 1) {
    const { film: shown, footage } = await shownNumbers(tab);
    // While playing, a drift of two frames either way from the fixed 15 is allowed.
    expect(Math.abs(footage - shown - (FOOTAGE.mediaStart - FOOTAGE.start) * FPS)).toBeLessThanOrEqual(2);
  }
  await tab.waitForFunction(() => !player.store.getState().playing);
  expect(await tab.evaluate(() => [player.playhead.time(), ends])).toEqual([6, 1]);
  expect(await tab.evaluate(() => told)).toEqual(['ready', 'assetsready', 'painted', 'ended']);
});

test('a plain video file plays in the same element, keeps to a range, and says when it cannot be read', async () => {
  const tab = await openPlayer(await film());
  await tab.evaluate(() => {
    element.remove();
    // Emptied in place, since the listeners go on pushing into this same array.
    told.length = 0;
    element.setAttribute('src', '/numbered.mp4');
    document.querySelector('main')!.append(element);
    player.setRange({ start: 1, end: 1.5 });
    element.play();
  });
  await tab.waitForFunction(() => told.includes('ended'));
  // The end of the range is exclusive: 1.5 * 30 = 45, so the picture it stops at is 44.
  await expect.poll(async () => (await shownNumbers(tab)).footage).toBe(44);
  expect(await tab.evaluate(() => told)).toEqual(['ready', 'assetsready', 'painted', 'ended']);

  await tab.evaluate(() => {
    element.remove();
    element.setAttribute('src', '/missing.mp4');
    document.querySelector('main')!.append(element);
  });
  await tab.waitForFunction(() => told.at(-1) === 'error');
});

test('a film that takes the place of another stands at its moment, and is heard', async () => {
  const page = await film('<audio src="/numbered.mp4" data-start="0" data-duration="6"></audio>');
  const tab = await openPlayer(page, { '/changed': page.replace('#777', '#373') });
  await seek(tab, 2);
  await tab.evaluate(() => player.load('/changed'));
  // Only two frames may remain, so the old film has to be gone and not merely covered.
  await expect.poll(() => tab.frames().map((frame) => new URL(frame.url()).pathname)).toEqual(['/', '/changed']);
  // Second 2 is frame 60, and no new seek was made after the load.
  expect((await shownNumbers(tab)).film).toBe(60);

  await tab.mouse.click(300, 300);
  await tab.evaluate(() => {
    player.setLoop(true);
    player.play();
  });
  await expect.poll(() => runsByItself(tab.frames()[1]!.locator('audio'))).toBe(true);
});

/** Sound that has lost its way to the loudspeakers moves by the film's corrections alone. */
const runsByItself = (audio: Locator) =>
  audio.evaluate((element: EventTarget & { currentTime?: number }) => {
    // A correction of the time raises seeking. Sound runs by itself if it advances more than 0.2 s
    // within 400 ms without that event.
    const from = element.currentTime!;
    let isSought = false;
    element.addEventListener('seeking', () => (isSought = true), { once: true });
    return new Promise<boolean>((resolve) => {
      setTimeout(() => resolve(!isSought && element.currentTime! > from + 0.2), 400);
    });
  });

test('reports that were on their way do not undo what the page has asked since', async () => {
  // Every seek keeps the film busy for longer than the page waits for it.
  const busy = `addEventListener('message', ({ data }) => {
    for (const until = performance.now() + 400; data.action === 'seek' && performance.now() < until; );
  }, true);`;
  const tab = await openPlayer(await film('', busy));
  const stops = await tab.evaluate(async () => {
    let count = 0;
    player.setLoop(true);
    player.seek(1);
    player.seek(2);
    player.play();
    // Subscribed after play, so each state with playing false counts as an unwanted stop.
    player.store.subscribe(({ playing }) => playing || (count += 1));
    await new Promise<void>((moved) => player.playhead.follow((time) => time > 2.2 && moved()));
    return count;
  });
  expect(stops).toBe(0);
});

test('a composition that takes the focus does not keep it, however late the page gets to that', async () => {
  const tab = await openPlayer(await film('<label id="way" for="thief">Name</label><input id="thief">'));
  await tab.evaluate(() => document.body.appendChild(document.createElement('textarea')).focus());
  // Holds the page up for 300 ms after its blur, so that it reacts late to losing the focus.
  await tab.evaluate(`addEventListener('blur', () => { for (const end = Date.now() + 300; Date.now() < end; ); })`);
  await tab
    .frames()[1]!
    .locator('#thief')
    .evaluate(
      (thief) =>
        new Promise((taken) => {
          // Listening starts before the click, so the test goes on only once the focus has really
          // reached the input.
          thief.addEventListener('focus', () => taken(null));
          document.getElementById('way')!.click(); // its own `focus` does nothing
        }),
    );
  await expect.poll(() => tab.evaluate('document.hasFocus() && document.activeElement.localName')).toBe('textarea');
  await tab.keyboard.type('secret');
  expect(await tab.locator('textarea').inputValue()).toBe('secret');
});

test('a composition finds nothing of the page that shows it, and only that page can steer it', async () => {
  const attempts = `
    const found = [];
    for (const reach of [() => parent.desktop, () => parent.document, () => parent.location.href, () => localStorage, () => document.cookie]) {
      try { found.push(String(reach())) } catch { found.push('refused') }
    }
    document.body.dataset.found = found.join();`;
  // This frame sits inside the composition, so its parent is the composition and not the player's
  // page. The message has the form of a seek to 3 s.
  const rival = `<script>parent.postMessage({ source: 'vna-parent', type: 'control', action: 'seek', timeSeconds: 3, fps: 30 }, '*')</script>`;
  const tab = await openPlayer(await film('<iframe src="/rival" hidden></iframe>', attempts), {
    '/rival': rival,
  });
  const [, composition] = tab.frames();
  // All five tries have to throw. The player's page does have a desktop object, put there by
  // playerPage.tsx, so reaching it would give a different word.
  expect(await composition!.locator('body').getAttribute('data-found')).toBe('refused,refused,refused,refused,refused');
  // Had the message been obeyed, this would be 90.
  expect((await shownNumbers(tab)).film).toBe(0);
});
