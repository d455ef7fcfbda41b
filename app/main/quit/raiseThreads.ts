/** A native module that a release for macOS brings along. */
export interface QuitBoost {
  /** Answers how many it has raised; less than 0 when the running ones could not be listed. */
  raiseThreads: () => number;
  /** Starts this when the person opens the app again while the old process still ends. */
  listenForReopen: (program: string, args: string[]) => void;
}

export interface BoostParts {
  ending: { platform: string; once: (event: 'exit', hear: () => void) => unknown };
  load: () => QuitBoost;
  reopen: () => { program: string; args: string[] } | undefined;
  log: (line: string) => void;
}

/** macOS slows a hidden app down so much that its end takes seconds. Answers what became of it, for diagnostics. */
export function raiseThreadsAtExit({ ending, load, reopen, log }: BoostParts): { raised?: number; error?: string } {
  const outcome: ReturnType<typeof raiseThreadsAtExit> = {};
  if (ending.platform !== 'darwin') return outcome;
  try {
    const boost = load();
    ending.once('exit', () => {
      outcome.raised = boost.raiseThreads();
      if (outcome.raised < 0)
        log('[quit] running threads could not be listed: only threads started from now on are raised');
      const again = reopen();
      if (again) boost.listenForReopen(again.program, again.args);
    });
  } catch (failure) {
    outcome.error = (failure as Error).message;
    log(`[quit] the thread raise is off, its addon did not load: ${outcome.error}`);
  }
  return outcome;
}
