import { useRef, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';

/** What an act may answer: `false` and `ok: false` are failures, `cancelled` is neither one nor a success. */
type Acted = boolean | void | object;

interface ActState {
  /** The act that runs, by its name. */
  busy: string | null;
  /** Why the last one came to nothing, in a sentence. */
  problem: string | null;
}

/** One act of the person at a time, with what went wrong kept beside it. `locked`: why none may begin now. */
export function useAct(locked: string | null = null) {
  const [state, setState] = useState<ActState>({ busy: null, problem: null });
  const isBusy = useRef(false);

  /** Answers whether it was done. `after`: only then. `anyway`: whatever is locked. */
  async function act(
    name: string,
    work: () => Promise<Acted>,
    { after, anyway = false }: { after?: () => void; anyway?: boolean } = {},
  ): Promise<boolean> {
    if (isBusy.current) return false;
    if (locked && !anyway) {
      setState({ busy: null, problem: locked });
      return false;
    }
    isBusy.current = true;
    setState({ busy: name, problem: null });
    let problem: string | null = null;
    let answer: Acted = false;
    try {
      answer = await work();
      if (isRefused(answer)) problem = answer.error ?? answer.reason ?? null;
    } catch (failure) {
      problem = failureSentence(failure);
      answer = false;
    }
    isBusy.current = false;
    setState({ busy: null, problem });
    const isDone = answer !== false && !isRefused(answer);
    if (isDone && !(typeof answer === 'object' && 'cancelled' in answer && answer.cancelled)) after?.();
    return isDone;
  }
  return { ...state, act };
}

const isRefused = (answer: Acted): answer is { ok: false; error?: string; reason?: string } =>
  typeof answer === 'object' && 'ok' in answer && answer.ok === false;
