/*
 * Takes in what pages report of their use and watches the other calls for arriving media. Usage
 * lines must match a strict pattern, while choppy previews are cut down to numbers, booleans and
 * short words before both go to `track`. Calls on the channels in `bringsMedia` are passed on to
 * `countFootage`, which is loaded only when the first of them comes.
 */
import type { usageBridge } from '@vantora/studio-contracts/bridge/areas/usage.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';

/** Words and numbers alone: a page cannot put a person's text or a path into a report. */
const usageLine = /^([a-z_0-9]{1,80})(?::([\w.:,-]{0,1000}))?$/;

/** These tell apart whose project it was. */
const editorEvents = ['sync_conflict_shown', 'review_decided'];

/**
 * A new channel that brings media has to be added here and to the switch in `countFootage.ts`;
 * with only one of the two it is not counted.
 */
const bringsMedia =
  /^(?:assets:(?:import(?:Dropped|Bytes)?|inspectDrop)|clipboard:importPaste|media:libraryImport|projects:createFromMedia|podcast:start)$/;

const word = /^[\w.-]{1,20}$/;
const figuresOf = (record: object) =>
  Object.entries(record).filter(
    ([, value]) => ['number', 'boolean'].includes(typeof value) || (typeof value === 'string' && word.test(value)),
  );

/** What pages report of their use goes the same way as the main process's own reports. */
export function installUsage({ handlers, joints }: Host) {
  handlers.onCall((report) => {
    if (bringsMedia.test(report.channel))
      import('./countFootage.ts').then(
        ({ countFootage }) => countFootage(report),
        (failure: unknown) => noteError(failure, 'countFootage'),
      );
  });
  const choppy = new Set<string>();
  handlers.add({
    async 'usage:reportUsageLine'(_event, line) {
      // `cut_made:3,4` gives the name `cut_made` and the values `3,4`. A line that does not match
      // gives no name and is dropped without an error.
      const [, name, values] = usageLine.exec(String(line)) ?? [];
      if (!name) return;
      const editor = editorEvents.includes(name) ? await joints.ask('asEditor')?.() : undefined;
      track(`desktop_${name}`, { ...(values !== undefined && { values }), ...(editor && { as_editor: editor }) });
    },
    'usage:reportChoppy'(_event, project, report) {
      // One report per project for as long as the app runs; the project is marked before the
      // figures are gathered.
      if (choppy.has(project)) return 'skipped';
      choppy.add(project);
      const videos = Array.isArray(report.videos) ? report.videos.slice(0, 4) : [];
      // The fields of `frameCost` are laid flat over the report's own and win where names are
      // equal. If it is missing, `Object` gives an empty record. Nested values, `videos` among
      // them, fall out in `figuresOf`.
      const figures = figuresOf({ ...report, ...Object(report.frameCost) }).slice(0, 40);
      track('desktop_choppy_preview', {
        ...Object.fromEntries(figures),
        videos: videos.map((video) => Object.fromEntries(figuresOf(Object(video)).slice(0, 5))),
      });
      return 'sent';
    },
  } satisfies Partial<Handlers<typeof usageBridge>>);
}
