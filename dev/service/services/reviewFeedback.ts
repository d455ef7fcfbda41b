/*
 * Gives the account that manages a review project its feedback: reading notes, deciding on them
 * and replying. The handlers begin with `asked`, which finds the person and the project, and those
 * for a single note go on to `noteOf`. Reading works as a feed ordered by change number, which a
 * client follows with cursors. Writing goes through `changeNote` and `addNote`, and a decision
 * must name the status revision it was based on.
 */
import type { Context } from 'hono';
import { z } from 'zod';
import type { House } from '../house.ts';
import type { Note, ReviewProject } from '../reviews/reviewRecords.ts';
import { addNote, changeNote, refuse } from '../reviews/reviewStore.ts';
import { projectsPath } from './reviewProjects.ts';

/**
 * The keys are the same words as the actions in `decision`, so a new action needs an entry in
 * both. Reopening maps to null because an open note has no resolution.
 */
const resolutions = { resolve: 'accepted', dismiss: 'dismissed', reopen: null } as const;
const decision = z.object({
  action: z.enum(['resolve', 'dismiss', 'reopen']),
  expected_status_revision: z.number(),
  expected_revision: z.number().optional(),
});
const reply = z.object({
  client_operation_id: z.string().min(1),
  body: z.string().min(1),
  attachment_ids: z.array(z.string()),
});

/** What reviewers say, for the app of who shared the film. */
export function install({ account, app, reviews }: House): void {
  const asked = (context: Context) => {
    const person = account(context);
    return { person, project: reviews.managed(context.req.param('id')!, person) };
  };
  // A deleted note counts as missing here, so it can be neither decided nor answered. The feed
  // does not filter it out, which lets a client learn of the deletion.
  const noteOf = (context: Context, { notes }: ReviewProject) => {
    const note = notes.find(({ id, deletedAt }) => id === context.req.param('note') && !deletedAt);
    if (!note) throw refuse(404, 'comment_not_found');
    return note;
  };

  app.get(`${projectsPath}/:id/feedback`, (context) => {
    const { project } = asked(context);
    // A cursor says after which change it goes on, and up to which one the reading goes.
    const [after = 0, until = project.changes] = (
      context.req.query('cursor') ??
      context.req.query('changed_since') ??
      ''
    )
      .split('.')
      .filter(Boolean)
      .map(Number);
    // Written as a negation so that `NaN` from an unreadable cursor is refused too, along with a
    // cursor ahead of the project's own count.
    if (!(after <= project.changes)) throw refuse(410, 'cursor_expired');
    const limit = Math.min(Number(context.req.query('limit') ?? 100), 200);
    // `until` stays the same from page to page, so a note changed meanwhile leaves this window and
    // turns up in the next reading. Sorting matters because the cursor is taken from the last item
    // of the page.
    const changed = project.notes
      .filter(({ change }) => change > after && change <= until)
      .toSorted((one, other) => one.change - other.change);
    const items = changed.slice(0, limit);
    // With changes 5, 7 and 9 and a limit of 2, the first page ends with the cursor `7.9`. The
    // second page holds 9 alone, so it is the last and returns `9` as the point to start from next
    // time. An empty window also counts as last.
    const isLast = items.length === changed.length;
    return context.json({
      data: {
        items: items.map((note) => toldNote(note, context)),
        next_cursor: isLast ? null : `${items.at(-1)!.change}.${until}`,
        change_cursor: isLast ? String(until) : null,
      },
    });
  });

  app.post(`${projectsPath}/:id/feedback/:note/status`, async (context) => {
    const { person, project } = asked(context);
    const note = noteOf(context, project);
    const { action, expected_revision, expected_status_revision } = decision.parse(await context.req.json());
    // The note's own revision is compared only if it was sent, whereas the status revision must
    // match in every case. On a conflict nothing has been changed yet.
    const isCurrent = expected_revision === undefined || expected_revision === note.revision;
    if (!isCurrent || expected_status_revision !== note.statusRevision) throw refuse(409, 'revision_conflict');
    // Raises the status revision by one, so of two clients that both saw 3 the first brings it to
    // 4 and the second gets a 409. Reopening also clears who decided.
    changeNote(project, note, {
      status: action === 'reopen' ? 'open' : 'resolved',
      resolution: resolutions[action],
      decidedBy: action === 'reopen' ? null : { display_name: person.name, at: new Date().toISOString() },
      statusRevision: note.statusRevision + 1,
    });
    return context.json({ data: { status_revision: note.statusRevision } });
  });
  app.post(`${projectsPath}/:id/feedback/:note/replies`, async (context) => {
    const { person, project } = asked(context);
    // A reply takes over the version of the note it answers and has no anchor of its own.
    const { version, id: parentId } = noteOf(context, project);
    const { body, client_operation_id: operationId } = reply.parse(await context.req.json());
    const author = { authorId: person.id, authorName: person.name, authorRole: 'owner' as const };
    const note = addNote(project, { ...author, anchor: null, body, operationId, parentId, version });
    return context.json({ data: { id: note.id } });
  });
}

/**
 * Turns a note into the form the app reads. A note without a version leaves `order` undefined, and
 * `origin_version` then drops out of the JSON. A deleted note gets no frame, and a reply cannot be
 * resolved, as only notes without a parent can.
 */
function toldNote(note: Note, context: Context) {
  const { order, exportedAt, number, version_id } = note.version ?? {};
  return {
    ...{ id: note.id, parent_comment_id: note.parentId, body: note.body, anchor: note.anchor },
    board_target: note.boardTarget ?? null,
    origin_version: order && {
      ...{ version_id, title: `Version ${number}`, exported_at: exportedAt },
      ...{ coordinate_width: order.coordinate_width, coordinate_height: order.coordinate_height },
      ...{ source_fingerprint: order.source_fingerprint, snapshot: order.snapshot ?? null },
    },
    frame:
      note.frame && !note.deletedAt ? { url: new URL(`/r/frames/${note.analyticsRef}.jpg`, context.req.url) } : null,
    ...{ author_display_name: note.authorName, author_role: note.authorRole },
    ...{ status: note.status, resolution: note.resolution, decided_by: note.decidedBy, forwarded: false },
    ...{ revision: note.revision, status_revision: note.statusRevision },
    ...{ created_at: note.createdAt, deleted_at: note.deletedAt, can_resolve: !note.parentId },
    analytics_ref: note.analyticsRef,
  };
}
