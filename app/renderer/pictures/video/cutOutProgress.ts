interface CutOutProgress {
  stage: 'models' | 'track' | 'write';
  /** Frames. */
  done: number;
  total: number;
}

/** The whole per cent to show; null while it is less than five further than the last one. */
export function tracksFarther({ done, total }: CutOutProgress, shown: number): number | null {
  const percent = Math.floor((100 * done) / Math.max(1, total));
  return percent - shown >= 5 || done === total ? percent : null;
}

export function cutOutWords(name: string, progress: CutOutProgress): string {
  const { stage, done, total } = progress;
  if (stage === 'models') return `Getting ready to cut out ${name}…`;
  if (stage === 'write') return `Writing the cut-out of ${name}…`;
  return `Cutting out ${name}… ${Math.floor((100 * done) / Math.max(1, total))}%`;
}
