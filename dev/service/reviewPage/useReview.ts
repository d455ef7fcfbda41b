import { useEffect, useRef, useState } from 'react';
import type { ClosedDoor, NewNote, PageState } from './pageState.ts';

const everyMs = 5000;
const link = location.pathname.split('/').at(-1)!;
const address = `/v1/vantora/reviews/${link}/page`;

export const signInAddress = `/r/${link}/sign-in`;

export type Review = { at: 'loading' } | { at: 'closed'; door: ClosedDoor } | { at: 'open'; state: PageState };

class Refused extends Error {
  door: ClosedDoor;

  constructor(door: ClosedDoor) {
    super(door.reason);
    this.door = door;
  }
}

async function ask(path: string, init?: RequestInit): Promise<PageState> {
  const answer = await fetch(path, init);
  const { data } = (await answer.json()) as { data: PageState | ClosedDoor };
  if ('reason' in data) throw new Refused(data);
  return data;
}

/** The page as the service has it: read again and again, and at once after everything that the reviewer does. */
export function useReview() {
  const [review, setReview] = useState<Review>({ at: 'loading' });
  /** An answer that was asked for before a newer one is old. */
  const turn = useRef(0);

  async function take(asking: Promise<PageState>): Promise<void> {
    const mine = ++turn.current;
    const state = await asking;
    if (mine === turn.current) setReview({ at: 'open', state });
  }

  useEffect(() => {
    const read = () =>
      take(ask(address)).catch((failure: unknown) => {
        // Without a network the page stays as it was.
        if (failure instanceof Refused) setReview({ at: 'closed', door: failure.door });
      });
    void read();
    const timer = setInterval(() => document.hidden || void read(), everyMs);
    return () => clearInterval(timer);
  }, []);

  return {
    review,
    send: (note: NewNote) =>
      take(
        ask(address, { method: 'POST', body: JSON.stringify(note), headers: { 'content-type': 'application/json' } }),
      ),
    remove: (id: string) => take(ask(`${address}/${id}`, { method: 'DELETE' })),
  };
}
