/** For whoever builds a release: whether its native parts start on this kind of computer. */
export async function launchCheck(
  parts: Record<'engine' | 'driver', () => Promise<unknown> | undefined>,
): Promise<string> {
  const told = (asking: Promise<unknown> | undefined) =>
    asking?.catch((failure: Error) => failure.message) ?? 'not in this build';
  const answers = { arch: process.arch, engine: await told(parts.engine()), driver: await told(parts.driver()) };
  return `[launch check] ${JSON.stringify(answers)}`;
}
