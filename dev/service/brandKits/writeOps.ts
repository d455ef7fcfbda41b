/*
 * Checks and carries out the changes that people make to a stored kit. A request is first parsed
 * by writeOps or newItem; applyOps then runs a list of operations on the kit, and addItem puts in
 * a single thing. Both change the kit they are given and return nothing. Uploads arrive as ids,
 * and the caller's pathOf turns them into the paths that are stored.
 */
import type { BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { refused } from '../purses.ts';
import type { StoredKit } from './kitStore.ts';

const text = z.string();
/**
 * The value of op picks the one schema that is checked. A new operation needs an entry here and a
 * case in applyOps.
 */
const op = z.discriminatedUnion('op', [
  z.object({ op: z.literal('set_rule_statement'), rule_id: text, statement: text }),
  z.object({ op: z.literal('retire_rule'), rule_id: text }),
  z.object({ op: z.literal('append_rule'), statement: text }),
  z.object({
    op: z.literal('set_voice'),
    tone: text,
    say: z.array(text),
    never_say: z.array(text),
    tagline: text.nullable(),
    positioning: text.nullable(),
  }),
  z.object({ op: z.literal('add_font_face'), family: text, weight: z.number(), upload_id: text }),
  z.object({ op: z.literal('set_name'), name: text.min(1).max(256) }),
  z.object({ op: z.literal('set_description'), description: text }),
  z.object({ op: z.literal('finish_setup') }),
]);
/**
 * An empty list is refused, so a write holds at least one operation.
 */
export const writeOps = z.array(op).min(1);

/** `pathOf`: where the file of an upload lies from now on. */
export function applyOps(kit: StoredKit, ops: z.output<typeof writeOps>, pathOf: (upload: string) => string): void {
  const { doc } = kit;
  doc.rules ??= [];
  doc.spec ??= {};
  // In the order given, on the kit itself: a later operation sees what an earlier one did, and a
  // rule that was retired first can no longer be reworded.
  for (const one of ops) {
    switch (one.op) {
      case 'set_rule_statement': {
        const rule = doc.rules.find(({ id }) => id === one.rule_id);
        if (!rule) throw refused(404, 'rule_not_found', 'There is no such rule.');
        rule.statement = one.statement;
        break;
      }
      // An unknown id changes nothing here, whereas rewording an unknown rule ends with 404.
      case 'retire_rule':
        doc.rules = doc.rules.filter(({ id }) => id !== one.rule_id);
        break;
      case 'append_rule':
        // A random id, because the seeds' ids are places: after a retirement, counting could give
        // out one that is still in use.
        doc.rules.push({ id: randomUUID(), statement: one.statement, provenance: 'Written by you' });
        break;
      case 'set_voice': {
        // The voice is replaced as a whole, not merged, which is why the schema asks for all five
        // fields. The name of the operation must not be stored with it.
        const { op: _op, ...voice } = one;
        doc.voice = voice;
        break;
      }
      case 'add_font_face': {
        const { family, upload_id: upload, weight } = one;
        (doc.spec.fonts ??= []).push({ family, weight, hosted_url: pathOf(upload) });
        break;
      }
      case 'set_name':
        kit.name = one.name;
        break;
      case 'set_description':
        doc.spec.description = one.description;
        break;
      case 'finish_setup':
        // Ends the 'in_progress' that the start of a scan sets; a finished scan does not do this
        // itself.
        kit.setup_status = 'success';
        break;
    }
  }
}

/**
 * Loose, so that fields it doesn't name, such as hex or role, pass through and land in the stored
 * entry.
 */
export const newItem = z.looseObject({
  category: z.enum(['colors', 'type', 'marks', 'surfaces', 'audio', 'assets']),
  name: text.optional(),
  upload_id: text.optional(),
});

/** Adds one thing to a kit. What has a file is named after it. */
export function addItem(kit: StoredKit, item: z.output<typeof newItem>, pathOf: (upload: string) => string): void {
  // The revision and the upload id belong to the request; taking them out keeps them from the
  // stored entry.
  const { category, expected_revision: _revision, upload_id: upload, ...fields } = item;
  const { doc } = kit;
  const spec: BrandSpec = (doc.spec ??= {});
  const path = upload === undefined ? undefined : pathOf(upload);
  // A given name wins, then the file's name without what stands before its first hyphen, so
  // 7f3a-logo.svg gives logo.svg, and last the category.
  const name = free(
    spec,
    fields.name ??
      path
        ?.split('/')
        .at(-1)
        ?.replace(/^[^-]*-/, '') ??
      category,
  );
  // The name comes after the fields, so the free one replaces the one that was asked for.
  const own = { ...fields, name, owner_added: true };
  // Order decides here: a given hex replaces the black, but the origin can't be set from outside.
  if (category === 'colors') (spec.colors ??= []).push({ hex: '#000000', ...own, origin: 'Added by you' });
  else if (category === 'type') (spec.typography ??= []).push({ role: name, ...fields });
  else if (path === undefined) throw refused(400, 'upload_missing', 'This needs a file.');
  else if (category === 'marks') (spec.marks ??= []).push({ ...own, path });
  else if (category === 'surfaces') (spec.product_surfaces ??= []).push({ ...own, path });
  else if (category === 'audio') (spec.audio ??= []).push({ ...own, asset_path: path });
  else (doc.assets ??= []).push({ ...fields, path, owner_added: true });
}

/** Names are keys. */
function free(
  { audio = [], colors = [], marks = [], product_surfaces: surfaces = [] }: BrandSpec,
  name: string,
): string {
  // Four lists share one set of names, so a colour and a mark can't have the same one.
  const taken = new Set([...colors, ...marks, ...surfaces, ...audio].map((one) => one.name));
  // Tries the bare name first, then numbers from 2: with Logo and Logo 2 taken, it returns Logo 3.
  for (let count = 2; ; count++) {
    const free = count === 2 ? name : `${name} ${count - 1}`;
    if (!taken.has(free)) return free;
  }
}
