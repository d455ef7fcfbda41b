import { noteError } from '@vantora/system/reports/noteError.ts';

export interface LookupParts<Review> {
  /** Another number for each sign-in. */
  generation: () => number;
  /** Asks the service for the person's review of a composition in a workspace. */
  find: (workspaceId: string, compositionId: string) => Promise<Review | undefined>;
}

/** Which review a project in the cloud has. Those who ask at once share one question; null where it is not known. */
export function reviewProjectLookups<Review>({ generation, find }: LookupParts<Review>) {
  const underWay = new Map<string, Promise<Review | null>>();

  async function ask(workspaceId: string, compositionId: string) {
    try {
      return (await find(workspaceId, compositionId)) ?? null;
    } catch (failure) {
      if ((failure as Error).name !== 'RequestFailure') noteError(failure, 'reviewProjectFor');
      return null;
    }
  }

  return (workspaceId: string, compositionId: string): Promise<Review | null> => {
    const key = [generation(), workspaceId, compositionId].join('\n');
    const asking = underWay.get(key) ?? ask(workspaceId, compositionId).finally(() => underWay.delete(key));
    underWay.set(key, asking);
    return asking;
  };
}
