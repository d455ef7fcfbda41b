/*
 * Runs chatFollow on a list whose sizes are plain variables, so that its place can be compared as
 * a number. openList builds the page, takes over ResizeObserver and starts chatFollow in the
 * shared `follow`. The first two tests then act, let the list grow and look whether it went along;
 * the last reads the `data-following` mark.
 */
import { fireEvent } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chatFollow, type ChatFollow } from './chatFollow.ts';
import { CHAT_FOLLOW_RESUMED } from './reveal.ts';

let follow: ChatFollow;
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Also takes this test's listener off the shared pointer tracking, which sits on the window and
  // would outlive the list.
  follow.stop();
  vi.useRealTimers();
});

/** A list of 1,000 pixels in a view of 200. */
function openList() {
  document.body.innerHTML = `<div><p>Words</p><pre style="overflow-y:auto"></pre><input><button aria-expanded="false"></button></div><a></a>`;
  const find = (tag: string) => document.querySelector<HTMLElement>(tag)!;
  const list = find('div');
  let [height, top, resized] = [1000, 0, () => {}];
  Object.defineProperties(list, {
    clientHeight: { value: 200 },
    scrollHeight: { get: () => height },
    scrollTop: {
      get: () => top,
      // Clamps as a browser does: chatFollow goes to the end by writing the whole scrollHeight, so
      // 1000 has to become 800.
      set(wanted: number) {
        top = Math.min(wanted, height - 200);
      },
    },
  });
  Object.defineProperty(find('pre'), 'scrollHeight', { value: 500 });
  // A plain function, because an arrow function cannot be called with `new`. It keeps the
  // callback, so that `grow` can report a new size by hand.
  vi.stubGlobal('ResizeObserver', function (told: () => void) {
    resized = told;
    return { observe() {}, disconnect() {} };
  });
  follow = chatFollow(list, find('a'));
  return {
    find,
    list,
    isAtEnd: () => top === height - 200,
    grow() {
      height += 100;
      resized();
    },
    scrollTo(place: number) {
      list.scrollTop = place;
      fireEvent.scroll(list);
    },
  };
}

type List = ReturnType<typeof openList>;

test.each<{ what: string; act: (list: List) => unknown; follows: boolean }>([
  { what: 'a wheel upwards', act: ({ find }) => fireEvent.wheel(find('p'), { deltaY: -3 }), follows: false },
  {
    what: 'a wheel in what scrolls by itself',
    act: ({ find }) => fireEvent.wheel(find('pre'), { deltaY: -3 }),
    follows: true,
  },
  { what: 'the up key', act: ({ list }) => fireEvent.keyDown(list, { key: 'ArrowUp' }), follows: false },
  {
    what: 'the up key in a field',
    act: ({ find }) => fireEvent.keyDown(find('input'), { key: 'ArrowUp' }),
    follows: true,
  },
  { what: 'a scroll that nobody made', act: ({ scrollTo }) => scrollTo(300), follows: true },
  { what: 'a press that unfolds something', act: ({ find }) => fireEvent.click(find('button')), follows: false },
  {
    what: 'a press that opened a menu elsewhere',
    // The time lets the frame and the timeout behind it run, which forget the press. In the case
    // above no time passes, so the growth still counts as the person's doing.
    act: ({ find }) => [fireEvent.click(find('button')), vi.advanceTimersByTime(100)],
    follows: true,
  },
])('after $what', ({ act, follows }) => {
  const list = openList();
  act(list);
  list.grow();
  // One growth leaves a list that stayed behind 100 pixels from its end, more than the 48 within
  // which the button remains hidden. So both values must agree.
  expect([list.isAtEnd(), list.find('a').hidden]).toEqual([follows, follows]);
});

test('nothing moves under a pressed pointer, and the list catches up afterwards, also when the window was left', () => {
  const { find, grow, isAtEnd } = openList();
  for (const end of [() => fireEvent.pointerUp(find('p')), () => fireEvent.blur(window)]) {
    fireEvent.pointerDown(find('p'));
    grow();
    expect(isAtEnd()).toBe(false);
    end();
    // The list catches up in the animation frame after the release, not at once.
    vi.advanceTimersByTime(100);
    expect(isAtEnd()).toBe(true);
  }
});

test('while later cards are not drawn, only the button follows again, and tells so once', () => {
  const { find, list, scrollTo } = openList();
  const resumed = vi.fn();
  list.addEventListener(CHAT_FOLLOW_RESUMED, resumed);
  find('p').toggleAttribute('data-chat-later');
  follow.leave();
  // The step to 100 makes 800 a downward scroll that reaches the end, which would resume the
  // following if no later cards were waiting.
  for (const place of [100, 800]) scrollTo(place);
  expect(list.hasAttribute('data-following')).toBe(false);
  fireEvent.click(find('a'));
  expect([list.hasAttribute('data-following'), resumed.mock.calls.length]).toEqual([true, 1]);
});
