/*
 * Two commands over one catalogue: the first narrows the list by words and prints it, the second
 * copies one item into a film and tells how to use it. Both begin with `readCatalog`, which gives
 * the items and the folder that their files are read from.
 */
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { resolve } from 'node:path';
import { addItem } from '../catalog/addItem.ts';
import { readCatalog } from '../catalog/readCatalog.ts';
import { type Command, textOf } from './command.ts';

export const catalogCommand: Command = {
  usage: 'catalog [words]',
  help: 'Lists ready-made scenes, transitions and effects.\nWords narrow the list, by name, kind, tag or description.',
  example: 'vantora catalog transition',
  options: { json: { type: 'boolean', help: 'The items as JSON, with the size, length and variables of each block' } },
  async run({ names, options }) {
    const { folder, items } = await readCatalog();
    // Each word has to occur somewhere in the joined text, in whatever case and also as part of a
    // longer word: "trans" finds the type "transition". Without words `every` is true, so the
    // whole list stays.
    const found = items.filter(({ name, type, tags, description }) =>
      names.every((word) => [name, type, ...tags, description].join(' ').toLowerCase().includes(word.toLowerCase())),
    );
    if (!options.json) {
      // Fixed columns: "lower-third" has 11 characters, so 7 spaces bring it to 18 before the
      // type.
      const lines = found.map(({ name, type, description }) => `${name.padEnd(18)}${type.padEnd(11)}${description}`);
      const last = lines.length ? '\n"vantora add NAME" puts one into a film.' : 'No item fits these words.';
      return void process.stdout.write(`${[...lines, last].join('\n')}\n`);
    }
    // The files are read side by side, yet `Promise.all` keeps the order of the catalogue.
    const described = found.map(async (item) => {
      // Only a block has its first file read for size, length and variables. Other items, and a
      // block without facts, are listed as they are.
      const facts = item.type === 'block' && compositionFactsOf(String(await readInside(folder, item.files[0]!)));
      if (!facts) return item;
      const { width, height, duration, variables } = facts;
      return { ...item, width, height, duration, variables };
    });
    process.stdout.write(`${JSON.stringify(await Promise.all(described), null, 2)}\n`);
  },
};

export const addCommand: Command = {
  usage: 'add <item>',
  help: 'Copies an item of the catalogue into a film, and tells how to use it.',
  example: 'vantora add lower-third --dir my-film',
  options: {
    dir: { type: 'string', value: 'FOLDER', help: "The film's folder; this one when left out" },
    force: { type: 'boolean', help: 'Replaces files of the item that were changed' },
    json: { type: 'boolean', help: 'The answer as JSON' },
    'no-clipboard': { type: 'boolean' }, // the clipboard is the person's
  },
  async run({ names: [name], options }) {
    const { folder, items } = await readCatalog();
    if (!name) throw new Refusal('Name an item: vantora add lower-third. "vantora catalog" lists them all.');
    // The whole name has to fit here, unlike the search in the list.
    const item = items.find((one) => one.name === name);
    if (!item) throw new Refusal(`The catalogue has no item "${name}". "vantora catalog" lists them all.`);
    const project = resolve(textOf(options.dir) ?? '.');
    // Without `force`, files that the person has changed are kept, and come back in `kept` to be
    // named below.
    const added = await addItem(item, { catalog: folder, project, force: options.force === true });
    // An item with a snippet is used by pasting it; for one without, the person is sent to its
    // first file.
    const use = added.snippet
      ? `Put this into the film's root, with a data-start and a data-track-index; data-variable-values sets its words and colours:\n${added.snippet}`
      : `${item.files[0]} begins with how it is used.`;
    const lines = [
      ...added.written.map((path) => `Wrote ${path}`),
      ...added.kept.map((path) => `Kept your own ${path}; --force replaces it`),
      use,
    ];
    process.stdout.write(`${options.json ? JSON.stringify({ ok: true, ...added }) : lines.join('\n')}\n`);
  },
};
