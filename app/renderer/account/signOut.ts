/*
 * Asks before leaving an account or workspace while runs or exports are going. mayLeave puts the
 * question in the store and waits, and answerLeave closes it and settles that wait; signOut goes
 * on only after a yes.
 */
import type { SignOutStops } from '@vantora/studio-contracts/account/accountState.ts';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';

interface LeaveAsk {
  /** The workspace that the person changes to; without one they sign out. */
  to?: string | undefined;
  stops: SignOutStops;
  answer: (yes: boolean) => void;
}

export const useLeaveAsk = create<{ ask?: LeaveAsk; isOpen: boolean }>(() => ({ isOpen: false }));

/** Asks only where something would stop. */
export async function mayLeave(to?: string): Promise<boolean> {
  const stops = await desktop.account.signOutStops();
  if (stops.runs + stops.exports === 0) return true;
  return new Promise((answer) => {
    // Settles an earlier question with no, so its caller is not left waiting; if it was answered
    // already, this changes nothing.
    useLeaveAsk.getState().ask?.answer(false);
    useLeaveAsk.setState({ ask: { to, stops, answer }, isOpen: true });
  });
}

export function answerLeave(yes: boolean): void {
  useLeaveAsk.setState({ isOpen: false });
  useLeaveAsk.getState().ask?.answer(yes);
}

export async function signOut(): Promise<void> {
  try {
    if (await mayLeave()) await desktop.account.signOut();
  } catch (failure) {
    noteError(failure, 'sign out');
  }
}
