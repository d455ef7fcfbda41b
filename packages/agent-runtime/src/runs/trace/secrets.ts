const secretName = /KEY|TOKEN|SECRET|PASSWORD|PASSPHRASE|CREDENTIAL/i;
/** Shorter values are switches and counts, and would be found in every other word. */
const shortest = 8;

export function secretsOf(env: NodeJS.ProcessEnv): Set<string> {
  const values = Object.entries(env).map(([name, value = '']) => (secretName.test(name) ? value : ''));
  return new Set(values.filter((value) => value.length >= shortest));
}

const asJson = (text: string) => JSON.stringify(text).slice(1, -1);

/**
 * Takes secrets out of a line of JSON, also where it quotes another one: an agent may print its own variables. The set
 * may grow meanwhile.
 */
export function secretHider(secrets: Iterable<string>): (line: string) => string {
  return (line) => {
    let hidden = line;
    for (const secret of secrets)
      for (const form of new Set([asJson(asJson(secret)), asJson(secret)]))
        hidden = hidden.replaceAll(form, '[secret]');
    return hidden;
  };
}
