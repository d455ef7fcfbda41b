import type { Joints } from '../joints.ts';

/** For whoever builds a release: whether its native parts start on this kind of computer. */
export async function launchCheck({ ask }: Pick<Joints, 'ask'>): Promise<string> {
  const told = (asking: Promise<unknown> | undefined) =>
    asking?.catch((failure: Error) => failure.message) ?? 'not in this build';
  const answers = {
    arch: process.arch,
    engine: await told(
      ask('pictureEngine')
        ?.request('launch check', {})
        .then(() => 'answered'),
    ),
    driver: await told(ask('computerUse')?.ensureDriver()),
  };
  return `[launch check] ${JSON.stringify(answers)}`;
}
