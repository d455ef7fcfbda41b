/*
 * Serves the review page to its visitors: the page's state as JSON, posting and deleting notes, a
 * sign-in form, and the films, stills and assets it loads. Each state route turns the link's key
 * into a project, admits the visitor and answers with the whole state built anew by `stateFor`, so
 * a change comes back as a full state. The still of a noted moment is made after the answer has
 * gone out and is put on the note later.
 */
import type { Context } from 'hono';
import { z } from 'zod';
import type { House } from '../house.ts';
import type { PageNote, PageState } from '../reviewPage/pageState.ts';
import type { ReviewProject, Version } from '../reviews/reviewRecords.ts';
import { addNote, changeNote, refuse } from '../reviews/reviewStore.ts';
import { type Visitor, createVisitors } from '../reviews/visitors.ts';
import { buildReviewPage } from '../reviews/buildReviewPage.ts';
import { rangeOf } from '../reviews/rangeOf.ts';
import { accountPage } from '../signInPages.ts';
import { posterOf } from './reviewVersions.ts';

const seconds = z.number().min(0);
/**
 * Only a region may come without a time; `momentOf` then gives null and no still is made for the
 * note.
 */
const anchor = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('moment'), time: seconds }),
  z.object({ kind: z.literal('range'), start: seconds, end: seconds }),
  z.object({
    kind: z.literal('region'),
    points: z.tuple([z.number(), z.number()]).array().min(1).max(2000),
    at: seconds.optional(),
  }),
]);
/**
 * Trimming comes before the length checks: a body of spaces fails, while a name of spaces passes
 * as an empty string.
 */
const newNote = z.object({
  operationId: z.string().min(1),
  name: z.string().trim().max(80).nullable(),
  parentId: z.string().nullable(),
  versionId: z.string().nullable(),
  body: z.string().trim().min(1).max(5000),
  anchor: anchor.nullable(),
  boardTarget: z.object({ frame: z.number().int().positive() }).optional(),
});

const root = '/v1/vantora/reviews/:token/page';
/**
 * Marks a key that carries a project id instead of a link token: `of-abc` asks for project `abc`.
 * Tokens made on opening a project are hex digits, so they cannot begin like this.
 */
const ownerMark = 'of-';

/** The page behind a review link, and what it asks. Who may open it decides `visitors.ts`. */
export function install(house: House): void {
  const { accounts, app, reviews } = house;
  const visitors = createVisitors(house);
  // Holds the promise and not its result, so requests that come in during the build wait for the
  // same one.
  let pages: ReturnType<typeof buildReviewPage> | undefined;

  /** The link's own project, or one that somebody may open by its id because they are signed in. */
  function projectOf(context: Context): ReviewProject | undefined {
    const key = context.req.param('token')!;
    // The result may be undefined and is not checked here; `visitors.admit` gets it as it is.
    if (!key.startsWith(ownerMark)) return reviews.byToken(key);
    const project = reviews.find(key.slice(ownerMark.length));
    const account = visitors.signedIn(context);
    const isMember = account?.spaces.some(({ space_id }) => space_id === project.spaceId);
    // Somebody signed out and somebody signed in outside the project's space end here alike,
    // because `account?.` gives undefined for the first.
    if (!isMember) throw refuse(401, 'members_only', { owner: project.owner.name });
    return project;
  }
  // The `!` relies on `admit` not returning when there is no project.
  const asked = (context: Context) => {
    const project = projectOf(context);
    return { project: project!, visitor: visitors.admit(context, project) };
  };

  app.get(root, (context) => {
    const { project, visitor } = asked(context);
    // Counts loads of the state, not people. The owner and requests marked as the owner's preview
    // are left out.
    if (context.req.header('x-vantora-review-preview') !== 'owner' && visitor.role !== 'owner') project.visits++;
    return context.json({ data: stateFor(project, visitor) });
  });
  app.post(root, async (context) => {
    const { project, visitor } = asked(context);
    const { name, operationId, parentId, versionId, ...note } = newNote.parse(await context.req.json());
    if (!mayComment(project, visitor)) throw refuse(403, 'no_comments');
    // An id that none of the project's versions has becomes null, the same as a note without a
    // version.
    const version = project.versions.find(({ version_id }) => version_id === versionId) ?? null;
    const at = note.anchor && momentOf(note.anchor);
    // The visitor's known name wins over the typed one. `||` and not `??` for the typed name, so
    // that an empty one also becomes Guest.
    const said = addNote(project, {
      ...{ ...note, operationId, parentId, version },
      ...{ authorId: visitor.id, authorName: visitor.name ?? (name || 'Guest'), authorRole: visitor.role },
    });
    // What they saw; nobody waits for it.
    if (version?.film && at !== null) {
      // Compared with null above, because moment 0 is a valid one. A failing `posterOf` is only
      // logged and leaves the note without a still.
      void posterOf(version.film, at).then((frame) => changeNote(project, said, { frame }), console.warn);
    }
    return context.json({ data: stateFor(project, visitor) });
  });
  app.delete(`${root}/:note`, (context) => {
    const { project, visitor } = asked(context);
    // Somebody else's note gives the same 404 as one that does not exist.
    const note = project.notes.find(({ authorId, id }) => id === context.req.param('note') && authorId === visitor.id);
    if (!note) throw refuse(404, 'comment_not_found');
    // The note stays in the project with a date of deletion, and `stateFor` leaves it out from
    // then on.
    changeNote(project, note, { deletedAt: new Date().toISOString(), revision: note.revision + 1 });
    return context.json({ data: stateFor(project, visitor) });
  });

  app.get('/r/:token/sign-in', (context) =>
    context.html(accountPage(accounts.people, `/r/${context.req.param('token')}/sign-in`)),
  );
  app.post('/r/:token/sign-in', async (context) => {
    const person = accounts.find(String((await context.req.parseBody()).account));
    if (person) visitors.signIn(context, person);
    return context.redirect(`/r/${context.req.param('token')}`);
  });

  // Whoever knows these addresses was let in before.
  const films = () => reviews.list().flatMap(({ versions }) => versions);
  // `abc.jpg` gives the poster of the version watched as `abc`; any other ending gives its film.
  app.get('/r/films/:file', (context) => {
    const [watch, ending] = context.req.param('file').split('.');
    const version = films().find((one) => one.watch === watch);
    const bytes = ending === 'jpg' ? version?.poster : version?.film;
    return bytes ? rangeOf(bytes, ending === 'jpg' ? 'image/jpeg' : 'video/mp4', context) : context.notFound();
  });
  app.get('/r/frames/:file', (context) => {
    const [name] = context.req.param('file').split('.');
    const note = reviews
      .list()
      .flatMap(({ notes }) => notes)
      .find(({ analyticsRef }) => analyticsRef === name);
    return note?.frame ? rangeOf(note.frame, 'image/jpeg', context) : context.notFound();
  });

  app.get('/r/assets/:file', async (context) => {
    const file = (await (pages ??= buildReviewPage())).get(`assets/${context.req.param('file')}`);
    return file ? context.body(file.content, 200, { 'content-type': file.type }) : context.notFound();
  });
  // The HTML is the same for every token and none is checked here. A wrong one shows when the page
  // asks for its state.
  app.get('/r/:token', async (context) => {
    const page = (await (pages ??= buildReviewPage())).get('index.html')!;
    return context.body(page.content, 200, { 'content-type': page.type });
  });
}

/**
 * A range from 4 to 9 gives 4, its start.
 */
const momentOf = (given: z.infer<typeof anchor>): number | null =>
  given.kind === 'moment' ? given.time : given.kind === 'range' ? given.start : (given.at ?? null);

/**
 * Decides both the refusal of a post and `canComment`, so the page and the service agree.
 */
const mayComment = ({ settings }: ReviewProject, { role }: Visitor) => settings.comments_enabled && role !== 'viewer';

/**
 * Fields are picked one by one, so a new field of a project or note reaches visitors only when it
 * is added here. Author ids stay inside and go out as `isYours`.
 */
function stateFor(project: ReviewProject, visitor: Visitor): PageState {
  return {
    title: project.title,
    owner: project.owner.name,
    you: { name: visitor.name, isSignedIn: visitor.account !== undefined, role: visitor.role },
    canComment: mayComment(project, visitor),
    versions: project.versions
      .filter(({ status }) => status !== 'failed' && status !== 'upload_pending')
      .map(toldVersion),
    notes: project.notes
      .filter(({ deletedAt }) => !deletedAt)
      .map((note) => ({
        ...{ id: note.id, parentId: note.parentId, author: note.authorName, body: note.body },
        ...{ isOwner: note.authorRole === 'owner', isYours: note.authorId === visitor.id },
        ...{ anchor: note.anchor as PageNote['anchor'], versionId: note.version?.version_id ?? null },
        ...{ createdAt: note.createdAt, isResolved: note.status === 'resolved' },
      })),
  };
}

/**
 * A version still being checked has no film address. Its poster address is there from the start
 * and answers 404 until the poster is made.
 */
const toldVersion = ({ exportedAt, number, order, status, version_id, watch }: Version) => ({
  ...{ id: version_id, number, at: exportedAt, seconds: order.duration_seconds },
  film: status === 'ready' ? `/r/films/${watch}.mp4` : null,
  poster: `/r/films/${watch}.jpg`,
  ...{ width: order.coordinate_width, height: order.coordinate_height },
});
