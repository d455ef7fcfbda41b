import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { addPendingRun, dropPendingRun } from '../../runs/runList.ts';
import { currentProject } from '../../frame/project/projectSession.ts';

export interface RunRequest {
  project: Folder;
  engine: string;
  instruction: string;
  target: RequestTarget | null;
  details: RequestDetails;
}

interface OpenFilm {
  /** An agent must find on disk what the person sees: their own edits are saved before a request leaves. */
  settle: () => Promise<unknown>;
  /** Where the film stands, and which of its scenes is shown alone. */
  whereabouts: () => Pick<RequestDetails, 'playhead' | 'scene'>;
}

const openFilms = new Map<Folder, OpenFilm>();

/** For all requests of a project, wherever they come from. Returns its stop. */
export function followFilmForRuns(project: Folder, film: OpenFilm): () => void {
  openFilms.set(project, film);
  return () => void openFilms.delete(project);
}

export const whereaboutsOf = (project: Folder) => openFilms.get(project)?.whereabouts() ?? {};

/**
 * Shows the request at once, then hands it over; answers the job's id. `prepared` gives the request its last facts, such
 * as the place of a file that is still being copied. Whatever fails takes the card away again.
 */
export async function startRun(
  request: RunRequest,
  { prepared, signal }: { prepared?: (() => Promise<RunRequest>) | undefined; signal?: AbortSignal | undefined } = {},
): Promise<string> {
  const clientId = crypto.randomUUID();
  // The person may have gone on to another film, whose chat has the list.
  if ((currentProject()?.path ?? request.project) === request.project) addPendingRun(pendingRun(request, clientId));
  try {
    await openFilms.get(request.project)?.settle();
    signal?.throwIfAborted();
    const { project, engine, instruction, target, details } = prepared ? await prepared() : request;
    return await desktop.agent.run(project, instruction, engine, target, { ...details, clientId });
  } catch (failure) {
    dropPendingRun(clientId);
    throw failure;
  }
}

function pendingRun({ project, engine, instruction, target, details }: RunRequest, clientId: string): AgentJob {
  return {
    ...details,
    kind: 'run',
    id: clientId,
    clientId,
    projectPath: project,
    engine,
    target,
    instruction,
    lane: '',
    status: 'queued',
    activity: '',
    startedAt: Date.now(),
    log: [],
    steps: [],
  };
}
