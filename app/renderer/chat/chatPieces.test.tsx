/*
 * Exercises pieces of the chat from outside: parsers for mentions and answers, range previews,
 * video ideas, folder hand-overs and a few rendered components. The desktop, the chat host and the
 * player are faked where a test needs them, and stores are filled directly. The run and history
 * stores are shared by the whole module and are not reset between tests, so a test that reads them
 * must set its own values.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { HoldToConfirmButton } from '@vantora/kit/controls/HoldToConfirmButton.tsx';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ReviewComment, ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../composer/desktop.testkit.ts';
import { ChatPlaceContext } from '../composer/prompt/ReplyContext.ts';
import { plainWords } from '../composer/references/promptReference.ts';
import { bindChatHost } from '../frame/hosts/hosts.ts';
import { createPlayer } from '../player/player.ts';
import type { Film } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { pageOpenListener } from './files/pageMessages.ts';
import { useHistorySteps } from './history/historySteps.ts';
import { OwnEdits } from './history/OwnEdits.tsx';
import { mergedIdeaPrompt, nextVideoIdeas } from './ideas/nextVideoIdeas.ts';
import { previewRange } from '../player/rangePreview.ts';
import { useRuns } from '../runs/runList.ts';
import { ChatPanelTabs } from './reviews/ChatPanelTabs.tsx';
import { readAnswer, splitFileMentions } from './sent/sentParts.ts';
import { useChatHandOffs } from './useChatHandOffs.ts';
import { createStore } from 'zustand';

// Unmounts what was rendered and puts real timers back; fake ones left on would stall later tests
// that wait for something to appear.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('a page is heard from its own frame alone, within bounds, and opens safe addresses only', () => {
  const heard: unknown[] = [];
  const stop = pageOpenListener(
    { contentWindow: window },
    { onHeight: (height) => heard.push(height), onOpenAsk: ({ host }) => heard.push(host) },
  );
  const post = (data: unknown, source: Window | null = window) =>
    dispatchEvent(new MessageEvent('message', { data, source }));
  // Both 5000 and 4000 lie over the bound, yet the expectation holds a single 2000; the string '9'
  // adds nothing.
  for (const height of [5000, 4000, '9']) post({ type: 'vantora-page-height', height });
  // Of the three addresses only the https one reaches onOpenAsk, seen here by its host.
  for (const url of ['javascript:alert(1)', 'file:///etc', 'https://example.com/a'])
    post({ type: 'vantora-page-open', url });
  // This message has no source window, so it does not come from the frame and must go unheard.
  post({ type: 'vantora-page-height', height: 100 }, null);
  post(null);
  stop();
  expect(heard).toEqual([2000, 'example.com']);
});

test('a mention is the longest name, as plain text, up to the end of a word', () => {
  expect(splitFileMentions('@a (1).png, @a @ab', ['a', 'a (1).png', ''])).toEqual([
    { file: 'a (1).png' },
    { words: ', ' },
    { file: 'a' },
    { words: ' @ab' },
  ]);
});

test('a file with a comma in its name is one answer', () => {
  const uploaded = 'upload:clouds, red.png';
  // The second argument lists known answers, so the comma inside this one does not split it.
  // Without a list, the next line does split at its comma.
  expect(readAnswer(uploaded, [uploaded]).files).toEqual([{ path: 'clouds, red.png' }]);
  expect(readAnswer('Dark, upload:a.png')).toMatchObject({ words: 'Dark', files: [{ path: 'a.png' }] });
});

test('previews that follow one another give back what the person had set', () => {
  const player = createPlayer();
  player.setRange({ start: 7, end: 9 });
  // Both previews start here, 1 to 2 and then 3 to 4, so the second takes over while the first has
  // not been stopped.
  const stops = [1, 3].map((start) => previewRange(player, { start, end: start + 1 }));
  // Stopping the first must leave the second playing; only the last stop brings back the range
  // from 7 and the paused state.
  stops[0]!();
  expect(player.store.getState()).toMatchObject({ playing: true, loop: true, range: { start: 3 } });
  stops[1]!();
  expect(player.store.getState()).toMatchObject({ playing: false, loop: false, range: { start: 7 } });
});

test('ideas come from each film before any gives a second', () => {
  const film = (name: string, more: Partial<RecentProject> = {}) =>
    ({ name, topic: name, path: `/${name}`, realPath: `/${name}`, durationSeconds: 90, ...more }) as RecentProject;
  // Two films share 'ferry', which gives the common topic. The upright 9 by 16 film is offered a
  // wide cut, the archived film gives nothing, and neither does 'Now', whose path is passed as the
  // current one.
  const films = [
    film('Ferry winter', { exports: 2, editedAt: 2 }),
    film('Ferry summer', { compositionWidth: 9, compositionHeight: 16 }),
    film('Old', { archived: true }),
    film('Now'),
  ];
  const answer = nextVideoIdeas(films, '/Now');
  if (typeof answer === 'string') throw new Error(answer);
  // Ferry summer and Ferry winter each give an idea before Ferry winter gives its second, the tall
  // cut.
  expect(answer.ideas.map(({ idea }) => idea)).toEqual([
    'Another film on “ferry”',
    'Wide cut of Ferry summer',
    '3 clips from Ferry winter',
    'Tall cut of Ferry winter',
  ]);
  // The 90 seconds are 1.5 minutes, told as 2 min.
  expect(answer.ideas[2]!.why).toBe('2 min wide, 2 exports. Three 20 s clips for Reels');
  const prompt = mergedIdeaPrompt(answer.ideas[0]!, [{ id: 'm', name: 'Dawn', role: 'opening', bundle: {} }]);
  expect(plainWords(prompt)).toMatch(
    /^Make “Another film on ferry”, from .*\nLength: 2 min\. Format: wide.*\nStory beats, in order:\nOpening: /,
  );
  // A project with nothing but a path has not been read yet, so the answer is a word instead of
  // ideas.
  expect(nextVideoIdeas([{ path: '/unread' } as RecentProject], '/Now')).toBe('not-ready');
});

test('a folder that nobody chose is not handed; another failure is kept', async () => {
  // Stands in until the hook registers its own handler through onFolder; after that, calling take
  // runs the hook's code.
  let take = (_folder: string) => Promise.resolve<string | undefined>(undefined);
  const keepError = vi.fn();
  const onFolder = (_project: string, given: typeof take) => ((take = given), () => {});
  // Rejects with its second argument as the message, so the text given to take chooses which
  // failure the hook meets.
  const cutFootage = (_project: string, why: string) => Promise.reject(new Error(why));
  bindChatHost({ handOffs: { onFolder, cutFootage, keepError, onAbility: () => () => {}, openRecipe() {} } });
  renderHook(() => useChatHandOffs('/film'));
  expect(await take('Vantora only opens files and folders you chose or dropped.')).toBe('not-handed');
  await take('No room.');
  // Just one entry: the refusal for a folder that was not chosen came back as 'not-handed' and was
  // not kept as an error.
  expect(keepError.mock.calls).toEqual([['/film', { message: 'No room.', folder: '' }]]);
});

test('a hold confirms once, and only when it lasts', () => {
  vi.useFakeTimers();
  const onConfirm = vi.fn(() => Promise.resolve(true));
  render(<HoldToConfirmButton labels={{ idle: 'Hold', holding: 'On', confirmed: 'Done' }} onConfirm={onConfirm} />);
  // 500 ms is too short and confirms nothing, the first 1000 ms confirms, and the next 1000 ms
  // must not confirm again, so the count stays at 1.
  for (const milliseconds of [500, 1000, 1000]) {
    fireEvent.keyDown(screen.getByRole('button'), { key: 'Enter' });
    act(() => void vi.advanceTimersByTime(milliseconds));
    fireEvent.keyUp(screen.getByRole('button'), { key: 'Enter' });
    expect(onConfirm).toHaveBeenCalledTimes(milliseconds === 500 ? 0 : 1);
  }
});

test('a shared project has a tab of comments, with those counted that wait', async () => {
  // Of twelve comments, number 0 is resolved and number 1 is a reply to it. The ten others are
  // open and stand alone, which gives the 10 that wait.
  const comments = Array.from({ length: 12 }, (_, place) => ({
    id: `${place}`,
    body: `Note ${place}`,
    author: 'Ingrid',
    revision: 1,
    anchor: { kind: 'moment', time: place },
    status: place === 0 ? 'resolved' : 'open',
    parentId: place === 1 ? '0' : null,
    origin: null,
  }));
  const feed: ReviewFeed = {
    project: '/film',
    state: 'ready',
    comments: comments as ReviewComment[],
    latestVersionId: null,
    reviewUrl: 'https://example.com/r',
    syncedAt: 1,
    canComment: true,
    boardChangedSince: false,
    changedSince: [],
  };
  const records = fakeDesktop({
    review: { enabled: async () => true },
    reviewFeed: { read: async () => feed, onChanged: () => () => {} },
  });
  const player = { store: createStore(() => ({ size: { width: 1920, height: 1080 } })) };
  render(
    <FilmContext value={{ player } as unknown as Film}>
      <ChatPanelTabs project="/film" fold={null}>
        {null}
      </ChatPanelTabs>
    </FilmContext>,
  );
  const tab = await screen.findByRole('tab', { name: /Comments\s*10 waiting/ });
  // The badge stops at 9+, while the tab's accessible name still tells the full 10.
  expect(tab.textContent).toContain('9+');
  // The second click lands on a tab that is already open, and must not be reported as another
  // opening.
  fireEvent.click(tab);
  fireEvent.click(tab);
  expect(screen.getAllByRole('listitem')).toHaveLength(10);
  screen.getByText(/^No video on the review page yet/);
  expect(records.filter((record) => record.startsWith('review_opened'))).toEqual(['review_opened:chat_badge']);
});

// step names the row that carries wentBackBefore, and order is what must be read from top to
// bottom. Typed and Moved fold into '2 edits' unless the way back falls between them, as it does
// in the first case.
test.each([
  { why: 'an edit', step: 'Moved', order: ['Typed', 'Went back', 'Moved', 'card'] },
  { why: 'a picture that came in, which has no line', step: 'Added', order: ['2 edits', 'card', 'Went back'] },
  { why: 'the first of several steps of a run', step: 'Wrote', order: ['2 edits', 'Went back', 'card'] },
])('the way back before $why stands where it was made', async ({ order, step }) => {
  fakeDesktop({ agent: { canStep: async () => null } });
  // A later spread wins, so more can replace the person's defaults; byRun uses that to clear
  // ownEdit and name the agent.
  const row = (label: string, endedAt: number, more: object = {}) => ({
    ...{ id: label, label, startedAt: endedAt, endedAt, who: { kind: 'person' }, ownEdit: true },
    files: [{ path: 'index.html', before: 'a', after: 'b' }],
    ...(label === step && { wentBackBefore: true }),
    ...more,
  });
  const byRun = { who: { kind: 'agent' }, ownEdit: undefined, turn: 'turn' };
  const steps = [
    row('Typed', 1),
    row('Moved', 2),
    row('Wrote', 4, byRun),
    row('Added', 5, { files: [{ path: 'boat.png', before: null, after: 'c' }] }),
    row('Wrote on', 6, byRun),
  ];
  useHistorySteps.setState({ steps: steps as HistoryRow[] });
  // The run starts at 3, after Moved at 2 and before Wrote at 4. It names only 'Wrote on' as its
  // entry; Wrote shares its turn.
  useRuns.setState({ runs: new Map([['run', { startedAt: 3, historyEntryId: 'Wrote on' } as AgentJob]]) });
  const project = { path: '/film' } as RecentProject;
  const { container } = render(
    <FilmContext value={{ path: '/film', player: createPlayer() } as unknown as Film}>
      <ChatPlaceContext value={{ project, fileAddress: String, onSeek() {} }}>
        <OwnEdits after={undefined} before="run" />
        card
        <OwnEdits after="run" before={undefined} />
      </ChatPlaceContext>
    </FilmContext>,
  );
  // Lets promises begun while rendering settle, such as the answer of canStep, before the text is
  // read.
  await act(async () => {});
  // The lookahead skips a Moved that is followed by a closing quote mark, so a name quoted in
  // another line is not counted as the edit itself.
  expect(container.textContent!.match(/2 edits|Typed|Went back|Moved(?!”)|card/g)).toEqual(order);
});
