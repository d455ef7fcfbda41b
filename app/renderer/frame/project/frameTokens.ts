import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';

interface FrameToken {
  token: string;
  /** Where the project's pages are shown as they are, on an origin that holds nothing else. */
  pageOrigin?: string | undefined;
}

const asked = new Map<string, Promise<FrameToken>>();
const arrived = new Map<string, FrameToken>();

/** Lets frames, pictures and sounds reach one project's files: they carry no proof, so their address does. */
export function frameToken(projectId: string): Promise<FrameToken> {
  const known = asked.get(projectId) ?? ask(projectId);
  asked.set(projectId, known);
  known.then(
    (token) => arrived.set(projectId, token),
    () => asked.delete(projectId),
  );
  return known;
}

export const arrivedFrameToken = (projectId: string): FrameToken | undefined => arrived.get(projectId);

async function ask(projectId: string): Promise<FrameToken> {
  const answer = await fetch(projectAddress(projectId, 'frame-token'));
  if (!answer.ok) throw new Error(`The app answered ${answer.status}`);
  return (await answer.json()) as ProjectAnswer<'frame-token'>;
}
