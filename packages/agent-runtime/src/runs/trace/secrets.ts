const secretName = /KEY|TOKEN|SECRET|PASSWORD|PASSPHRASE|CREDENTIAL/i;
/** These only say where a secret lies. */
const placeName = /_(?:DIR|FILE|HOME|PATH)$/i;
/** Shorter values are switches and counts, and would be found in every other word. */
const shortest = 8;

export function secretsOf(env: NodeJS.ProcessEnv): Set<string> {
  const named = Object.entries(env).filter(([name]) => secretName.test(name) && !placeName.test(name));
  return new Set(named.map(([, value = '']) => value).filter((value) => value.length >= shortest));
}

/** JSON with the secrets taken out of its texts, also of those that are JSON themselves: an agent may print its variables. */
export function jsonWithout(secrets: Iterable<string>, value: unknown): string {
  const forms = new Set(
    [...secrets].flatMap((secret) => (secret ? [JSON.stringify(secret).slice(1, -1), secret] : [])),
  );
  return JSON.stringify(value, (_name, given: unknown) => {
    if (typeof given !== 'string') return given;
    let text = given;
    for (const form of forms) text = text.replaceAll(form, '[secret]');
    return text;
  });
}
