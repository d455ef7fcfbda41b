/*
 * Types into the message box while a film keeps pulling the focus to itself, and checks that the
 * film hears none of it. The film reports through the console: READY once its script has run, and
 * GOT for each key or text that reaches it. The tests share one app, one project and the list of
 * these lines, and each rewrites the project's page to try another way.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

/** How a film gets the focus; each is tried fifty times a second. */
const thefts = {
  window: 'window.focus()',
  field: 'field.focus()',
  label: 'label.click()',
  address: "location.hash = ''; location.hash = 'field'",
  dialog: 'dialog.close(); dialog.showModal()',
  'page inside it': `if (!inner) { inner = document.createElement('iframe'); inner.srcdoc = nested; root.append(inner); }`,
};

/**
 * Builds the film's page around one such piece. The listeners sit on the window in the capture
 * phase, ahead of any element, and their source is pasted into the nested page as well. The nested
 * closing tag is written in two parts, since a whole one would end the outer script.
 */
const film = (theft: string) => `<!doctype html><html><body>
<div id="root" data-composition-id="main" data-start="0" data-duration="5" data-width="320" data-height="180" style="background: teal">
  <form><input id="field"><label id="label" for="field">Name</label></form><dialog id="dialog"><input autofocus></dialog></div>
<script>
  let inner;
  const listen = (page) => {
    for (const name of ['keydown', 'keypress', 'keyup', 'beforeinput', 'input'])
      page.addEventListener(name, (event) => console.log('GOT', event.key ?? event.data), true);
  };
  const nested = '<input id="field"><script>(' + listen + ')(window); setInterval(() => { focus(); field.focus(); }, 20)<' + '/script>';
  listen(window);
  setInterval(() => { ${theft}; if (field.value) console.log('GOT', field.value); }, 20);
  console.log('READY', ${JSON.stringify(theft)});
</script></body></html>`;

let app: AppInTab;
let source: string;
const said: string[] = [];
beforeAll(async () => {
  source = await mkdtemp(join(tmpdir(), 'vantora-thief-'));
  await writeFile(join(source, 'index.html'), film(''));
  await writeFile(join(source, 'project.json'), '{"name":"Thief"}');
  app = await openAppInTab({ Thief: source });
  app.page().on('console', (message) => said.push(message.text()));
  const card = app.page().getByRole('main').getByRole('listitem').filter({ hasText: 'Thief' });
  await card.getByRole('button').first().click();
});
afterAll(async () => {
  await app?.close();
  await rm(source, { recursive: true });
});

test.each(Object.entries(thefts))(
  'a film that takes the focus by its %s gets no key of what is typed elsewhere, and cannot go on with it',
  async (_way, theft) => {
    const page = app.page();
    // Emptied before the new page is written, because its READY may come at once.
    said.length = 0;
    await writeFile(join(app.projects, 'Thief/index.html'), film(theft));
    await expect.poll(() => said).toContain(`READY ${theft}`);
    const box = page.getByRole('textbox', { name: 'Message' });
    await box.click();
    // A letter every 20 milliseconds keeps pace with the film's timer, so the film gets its
    // chances between letters.
    await page.keyboard.type('The password is swordfish', { delay: 20 });
    expect(said.filter((line) => line.startsWith('GOT'))).toEqual([]);
    // Some letters may be lost before such a film is stopped.
    await expect.poll(() => box.innerText()).toMatch(/swordfish$/);
    // The box is emptied, or the next way would find its "swordfish" already there.
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.press('Delete');
  },
);

test('a film that leaves for another page is stopped with a sentence, and can be opened again', async () => {
  const page = app.page();
  // This runs inside the film's timer, whose id is taken to be 1 as the first of the page;
  // clearing it leaves a single departure, 300 milliseconds later.
  const leave = "setTimeout(() => { location.href = 'https://example.org/'; }, 300); clearInterval(1)";
  await writeFile(join(app.projects, 'Thief/index.html'), film(leave));
  await page.getByText('This film went to another page, which is not opened here.').first().waitFor();
  await writeFile(join(app.projects, 'Thief/index.html'), film(''));
  await expect.poll(() => page.getByText('This film went to another page').count()).toBe(0);
});
