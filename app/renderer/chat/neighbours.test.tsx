/*
 * Drives chat components and helpers against hosts bound with bindChatHost and a bridge faked by
 * fakeDesktop, then asserts on the DOM and on what the fakes noted down. A test has to bind its
 * hosts before the code under test looks them up, so the binding comes ahead of the render or call
 * that uses it. Fakes that hand over a callback or push to an array let a test set the pace itself
 * and check the order of events. Much of the code settles in promises, so many expectations poll
 * or wait for an element.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../composer/desktop.testkit.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { bindChatHost } from '../frame/hosts/hosts.ts';
import { useKeyFor } from '../frame/keyAsk.ts';
import { RunMediaCards } from './card/RunMediaCards.tsx';
import { ComposerRoom } from './ComposerRoom.tsx';
import { ChatOfferCard } from './offers/ChatOffer.tsx';
import { KeyReminderCard, NeedCards } from './offers/NeedCards.tsx';
import { revealKeepSteps } from './plugins/revealKeepSteps.ts';
import { ChatPlaceContext, ForeignTextContext } from '../composer/prompt/ReplyContext.ts';
import { followRuns } from '../runs/runList.ts';
import { AnsweredQuestions } from './sent/AnsweredQuestions.tsx';
import { ReplyText } from './reply/ReplyText.tsx';
import { offerStoryboard, storyboardPress } from './storyboard.ts';

// The chat's side of what other parts of the app bind.

afterEach(cleanup);

/**
 * Only the project's path is filled in, hence the cast. The fake address puts a slash before the
 * file, so `gull.png` becomes `/gull.png`.
 */
const place = { project: { path: '/film' } as RecentProject, fileAddress: (path: string) => `/${path}`, onSeek() {} };
const inChat = (children: ReactNode) => render(<ChatPlaceContext value={place}>{children}</ChatPlaceContext>);

test('a composer that is lent out stays the same, and takes up what was typed in its place', () => {
  // Takes the callback that followComposerHost is handed, so that the test can lend the composer
  // out and call it back by hand.
  let move = (_host: HTMLElement | null) => {};
  bindChatHost({ followComposerHost: (_project, moved) => ((move = moved), () => {}) });
  draftOf('/film').setState({ words: 'Slower' });
  render(
    <ComposerRoom project="/film">
      <input aria-label="Message" />
    </ComposerRoom>,
  );
  // The input is looked up before the move. The check below then compares the same DOM node, and a
  // composer that was mounted afresh in the aside would fail it, as its typed state would be lost.
  const [editor, host] = [screen.getByLabelText('Message'), document.body.appendChild(document.createElement('aside'))];
  act(() => move(host));
  expect(host.contains(editor)).toBe(true);
  const held = screen.getByLabelText('Your next message');
  fireEvent.change(held, { target: { value: 'and warmer' } });
  // fireEvent returns false when a handler called preventDefault, so this shows that Enter is held
  // back in the field that keeps the place.
  expect(fireEvent.keyDown(held, { key: 'Enter' })).toBe(false);
  act(() => move(null));
  expect(editor.closest('[data-composer-room]')).not.toBeNull();
  // The draft held 'Slower' and the field 'and warmer'; they are joined by a line break with the
  // older words first, so neither overwrites the other.
  expect(draftOf('/film').getState().words).toBe('Slower\nand warmer');
});

test('a picture is refined once, and a kit opens', async () => {
  const show = vi.fn();
  bindChatHost({ refinePicture: async () => 'Edges cleaned', brandKits: { show, Thumb: () => null } as never });
  inChat(
    <RunMediaCards
      log={[
        { kind: 'picture', verb: 'cutOut', asset: 'gull.png', label: 'Cut out the gull', from: 'sea.png' },
        { kind: 'brandKit', kitId: 'k', name: 'Holm', colors: [] },
      ]}
    />,
  );
  // Both buttons are pressed in one go. Refining answers through a promise, so its result is
  // awaited before the missing button is checked.
  for (const name of ['Refine', 'Open kit']) fireEvent.click(screen.getByRole('button', { name }));
  await screen.findByText('Edges cleaned');
  expect(screen.queryByRole('button', { name: 'Refine' })).toBeNull();
  // The log's `kitId` arrives as `id`, and `colors` is not passed on; an extra defined field would
  // fail this match.
  expect(show).toHaveBeenCalledWith({ id: 'k', name: 'Holm' });
});

test('an avatar answer shows the face of its look; the other answer keeps its question', async () => {
  fakeDesktop({
    avatarLooks: { picture: async (look: string) => `/${look}.png` },
    presenters: { list: async () => ({ at: 'ready', value: [{ id: 'm', name: 'Maren' }] }) },
  });
  // The first answer packs its parts between colons: presenter `m` is shown as Maren, `orrery_5`
  // as Orrery 5, `20` as 20 s, and `coat` is the look whose picture is fetched. The second has no
  // such form and is shown as it stands.
  const asked = [
    { label: 'Who', answer: 'avatar:m:orrery_5:20:coat', after: 0 },
    { label: 'Tone', answer: 'Warm', after: 0 },
  ];
  const { container } = inChat(<AnsweredQuestions asked={asked} />);
  await expect.poll(() => container.textContent).toBe('Maren20 s · Orrery 5ToneWarm');
  await expect.poll(() => container.querySelector('[data-answer-face] img')?.getAttribute('src')).toBe('/coat.png');
});

test('a run that waits for a key reminds once and goes on with it; a need on the way only asks', async () => {
  // peek reads `key` at the time of each call, so assigning it later changes the next answer.
  // `changed` gathers the listeners, to be called by hand.
  let [key, changed] = [null as object | null, [] as (() => void)[]];
  const records = fakeDesktop({
    zentrikKey: { peek: async () => key, onChanged: (told: () => void) => (changed.push(told), () => {}) },
    account: { pages: async () => ({ credits: 'https://maker.example/billing' }) },
  });
  // One need of each kind: the first was met on the way and stays a card in the run, the second
  // stopped the run and moves to the reminder, and the third leads to a billing link instead of
  // the key question.
  const log = [
    { kind: 'zentrikKey', need: 'vna_usage', at: 1 },
    { kind: 'zentrikKey', need: 'new_key', at: 2, stopped: true },
    { kind: 'zentrikKey', need: 'credits', at: 3 },
  ];
  const job = { log } as AgentJob;
  // Prints whether the current key question would take the work up again, which sets the two
  // buttons apart: false from the card, true from the reminder.
  const Asked = () => <output>{`${useKeyFor()?.goOn}`}</output>;
  render([<NeedCards key="run" job={job} isReminded />, <KeyReminderCard key="dock" job={job} />, <Asked key="ask" />]);
  // The buttons have to be awaited, because no need is shown before peek has answered.
  for (const [name, goOn] of [
    ['Add your key', 'false'],
    ['Change your key', 'true'],
  ] as const) {
    fireEvent.click(await screen.findByRole('button', { name }));
    expect(document.querySelector('output')!.textContent).toBe(goOn);
  }
  const billing = await screen.findByRole('link', { name: 'Add credits' });
  expect(billing.getAttribute('href')).toBe('https://maker.example/billing');
  // Sorted, since the order of effects and presses is not what is tested. The credits link was
  // found but not pressed, so it adds no entry.
  expect(records.toSorted()).toEqual([
    'zentrik_key_asked:card:vna_usage',
    'zentrik_key_asked:reminder:new_key',
    'zentrik_key_reminded:new_key',
  ]);
  // Once a key is saved, each listener makes its card read again. Only buttons are counted here;
  // the billing link has the role of a link.
  key = { at: 'saved', last4: '1234' };
  for (const told of changed) told();
  await expect.poll(() => screen.queryAllByRole('button')).toEqual([]);
});

test('a suggested chat opens only once somebody is signed in', async () => {
  // Both fakes write to the same list. The sign-in writes only in a later microtask, so an opening
  // that did not wait for it could get in first.
  const [steps, offer] = [[] as string[], { title: 'Music', brief: 'Try three' }];
  fakeDesktop({ agent: { openChatOffer: async () => void steps.push('opened') } });
  bindChatHost({ whenSignedIn: () => Promise.resolve().then(() => void steps.push('signed in')) });
  render(<ChatOfferCard job={{ id: 'j', projectPath: '/film', engine: 'claude' } as AgentJob} offer={offer} />);
  fireEvent.click(screen.getByRole('button', { name: 'Open chat' }));
  await expect.poll(() => steps).toEqual(['signed in', 'opened']);
});

test('the storyboard is offered where nothing was asked yet, and opens its own files', async () => {
  const [offer, open] = [vi.fn(async (_project: string) => {}), vi.fn()];
  bindChatHost({ storyboard: { offer, open, handles: (path) => path === 'storyboard.html' } });
  // `/old` has one earlier run and `/new` has none, which is the only difference between the two
  // projects.
  const jobs = async (project: string) => (project === '/old' ? [{ id: 'j' }] : []);
  fakeDesktop({ agent: { jobs, onJobEvent: () => () => {} } });
  for (const project of ['/old', '/new']) {
    const stop = followRuns(project, offerStoryboard);
    // A timer runs after the promises that are already due, so the list of runs has arrived before
    // following stops.
    await new Promise((done) => setTimeout(done));
    stop();
  }
  // Comparing the whole list of calls proves both that `/new` was offered and that `/old` was not.
  expect(offer.mock.calls).toEqual([['/new']]);
  // A path that the storyboard does not handle gives no press at all, while a handled one gives a
  // function to call.
  expect(storyboardPress('/new', 'index.html')).toBeUndefined();
  storyboardPress('/new', 'storyboard.html')!();
  expect(open).toHaveBeenCalledWith('/new', 'storyboard.html');
});

test('the guide carries each change that is in view into a step, and leaves nothing behind', async () => {
  const { container } = render(
    <article data-run-id>
      <p data-run-change id="seen" />
      <p data-run-change />
      <form>
        <ul data-keep-steps />
      </form>
    </article>,
  );
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // Whatever point is asked about, the first change is found there, so it alone counts as in view
  // and the second is passed over.
  document.elementFromPoint = () => container.querySelector('#seen');
  const told: string[] = [];
  // A change directly under body is the copy in flight; the originals sit inside the article and
  // do not match.
  const moveTo = async () => void told.push(document.querySelector('body > [data-run-change]') ? 'carries' : 'goes');
  bindChatHost({ guidePointer: { moveTo, place: () => ({ x: 0, y: 0 }), rest: () => void told.push('rests') } });
  const show = ({ steps, tools }: { steps: number; tools: number }) => void told.push(`${steps}+${tools}`);
  await revealKeepSteps(container.querySelector('form')!, { steps: 2, tools: 1 }, show, () => true);
  // The pointer goes to the visible change, carries its copy to the list, and one step shows. The
  // second step has nothing to carry, so the pointer just goes there. The tool is counted after
  // both steps, and the pointer rests last.
  expect(told.join(' ')).toBe('goes carries 1+0 goes 2+0 2+1 rests');
  expect(document.querySelector('body > [data-run-change]')).toBeNull();
});

test('the times and links of a text that was written elsewhere lead nowhere in this film', () => {
  const text = 'Cut at 0:01, see [the rules](index.html) and https://example.com';
  const { container } = inChat(
    <ForeignTextContext value={true}>
      <ReplyText text={text} />
    </ForeignTextContext>,
  );
  // The link keeps its label and loses its target, while the bare address stays as plain text.
  expect(container.textContent).toBe('Cut at 0:01, see the rules and https://example.com');
  expect(container.querySelector('a, button')).toBeNull();
});
