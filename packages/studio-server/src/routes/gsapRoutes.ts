/*
 * Reads the animations out of a page's timeline script, and applies lists of mutations to that
 * script. An edit runs through `open`, which reads the text, then `readMutations`, `mutate` and
 * `write`, which passes on the text read at first as `before`, so a change is tied to what it was
 * made from. The rollback route uses the same `open` and `write` to put an earlier text back. No
 * state is kept here between requests.
 */
import { readGsapMutation, type GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import { readPage } from '../reading/readPage.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { Context, Hono } from 'hono';
import { z } from 'zod';
import type { StudioParts } from './parts.ts';
import {
  checkPath,
  projectOf,
  readBody,
  readStep,
  Refused,
  restOfPath,
  tokenOf,
  writableProjectOf,
} from './projectRequest.ts';

/**
 * Stands in for the parser's answer when a page has no timeline script, so a reader gets the same
 * fields either way.
 */
const emptyParse = { animations: [], timelineVar: 'tl', preamble: '', postamble: '' };
/**
 * The kinds that may leave a page without a timeline script; `mutate` refuses a list with any
 * other kind if no script is there afterwards.
 */
const onlyMoves = new Set(['shift-positions', 'shift-positions-batch', 'scale-positions']);

const parse = (html: string) => {
  const script = findTimelineScript(html);
  return script ? parseGsapScriptAcorn(script.text) : emptyParse;
};

/** The library sets whatever an element has, so a tween could bring markup or code into the page. */
function unsafePaths(value: unknown, path: string, name = ''): string[] {
  if (typeof value === 'string') {
    // A name that starts with `on` counts as a handler whatever its text; an address that runs
    // code counts under any name. Markup names are refused only when the text holds a `<`, so
    // plain text in `innerHTML` passes.
    const isCode = /^on/i.test(name) || /^\s*(?:javascript|vbscript):/i.test(value);
    return isCode || (/HTML$|^srcdoc$/.test(name) && value.includes('<')) ? [path] : [];
  }
  if (typeof value !== 'object' || value === null) return [];
  // A part called `value` beside a `property` is judged by what that property names: in `{
  // property: 'innerHTML', value: '<b>' }` the text is checked as `innerHTML`, as the name `value`
  // alone would let it pass.
  const nameOf = (key: string) => (key === 'value' && 'property' in value ? String(value.property) : key);
  // Arrays are walked by their indexes, so a hit in the second mutation is reported as
  // `mutations.1.` and the keys that lead to it.
  return Object.entries(value).flatMap(([key, part]) => unsafePaths(part, `${path}.${key}`, nameOf(key)));
}

function readMutations(list: readonly unknown[]): GsapMutation[] {
  const mutations = list.map((input) => {
    // A string in place of a mutation is the reason for refusal, and the first one ends the whole
    // list.
    const mutation = readGsapMutation(input);
    if (typeof mutation === 'string') throw new Refused(400, mutation);
    return mutation;
  });
  // Runs on the mutations as read, not on the raw input, and reports all paths together.
  const paths = unsafePaths(mutations, 'mutations');
  if (paths.length > 0) throw new Refused(400, 'unsafe value', { paths });
  return mutations;
}

/** A clip can be moved in a page without animations; every other mutation needs a script, or brings one. */
async function mutate(html: string, mutations: readonly GsapMutation[]): Promise<string> {
  const after = await readPage('mutated', html, mutations);
  // The script is looked for in the result, as a mutation may have brought the first one. With no
  // script, a list of `shift-positions` alone passes, but one other kind among them is enough to
  // refuse.
  if (findTimelineScript(after) || mutations.every(({ type }) => onlyMoves.has(type))) return after;
  throw new Refused(400, 'no GSAP script found in file');
}

export function installGsapRoutes(routes: Hono, parts: StudioParts): void {
  async function open(context: Context, route: string) {
    const project = await writableProjectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, route), { mustExist: true, write: true });
    return { project, path, before: (await readInside(project.dir, path)).toString('utf8') };
  }

  async function write(context: Context, file: Awaited<ReturnType<typeof open>>, label: string, after: string) {
    const { project, path, before } = file;
    const info = readStep(context, label);
    return parts.writes.write(project.dir, info, [{ path, before, after }], tokenOf(context));
  }

  routes.get('/projects/:id/gsap-animations/*', async (context) => {
    const project = await projectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, 'gsap-animations'), { mustExist: true });
    const bytes = await readInside(project.dir, path);
    // The suffix goes inside the closing quote, `"abc"` becoming `"abc:gsap-animations:v1"`, so
    // the tag of this parsed answer differs from the tag of the file's own text.
    const headers = { etag: contentVersion(bytes).replace(/"$/, ':gsap-animations:v1"'), 'cache-control': 'no-cache' };
    if (context.req.header('if-none-match') === headers.etag) return new Response(null, { status: 304, headers });
    return context.json(parse(bytes.toString('utf8')), 200, headers);
  });

  routes.post('/projects/:id/gsap-mutations-batch/*', async (context) => {
    const file = await open(context, 'gsap-mutations-batch');
    const body = z.object({ mutations: z.array(z.unknown()).min(1) });
    const { mutations } = await readBody(context, body, 'mutations array required');
    const { path, before } = file;
    const after = await mutate(before, readMutations(mutations));
    const answer = await write(context, file, 'Edit animation', after);
    if (!answer.ok) throw new Refused(409, answer.error, { ...answer });
    const { backupPath = null, version } = answer.files[0]!;
    const mutated = after !== before;
    return context.json({
      ok: true,
      changed: mutated,
      mutated,
      parsed: parse(after),
      before,
      after,
      scriptText: findTimelineScript(after)?.text ?? '',
      path,
      backupPath,
      version,
      entryId: answer.entryId,
    });
  });

  /** Puts a text back that a page could not finish its edit with. */
  routes.post('/projects/:id/gsap-mutation-rollback/*', async (context) => {
    const file = await open(context, 'gsap-mutation-rollback');
    const body = z.object({ expected: z.string(), restore: z.string() });
    const { expected, restore } = await readBody(context, body, 'expected and restore contents required');
    // The write is tried only if the page still holds the expected text. A text that has moved on
    // and a refused write are both told as a conflict, with `ok` still true.
    const isThere = file.before === expected && (await write(context, file, 'Take back edit', restore)).ok;
    return context.json({ ok: true, restored: isThere, conflict: !isThere });
  });
}
