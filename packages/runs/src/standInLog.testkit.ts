import { readFile } from 'node:fs/promises';

/** One start or turn as the stand-in agent has noted it. A start that asks nothing has an empty prompt. */
export interface Asked {
  name: string;
  cwd: string;
  pid: number;
  session: string;
  prompt: string;
  args: string[];
  variables: string[];
  told?: object;
}

/** Other agents may be adding to the file while it is read: what follows the last line break is not whole yet. */
export async function readStandInLog(file: string): Promise<Asked[]> {
  const lines = (await readFile(file, 'utf8')).split('\n').slice(0, -1);
  return lines.map((line) => ({ prompt: '', ...JSON.parse(line) }) as Asked);
}
