/** What of a service answers with a promise. */
type Answering<Service> = {
  [
    Name in keyof Service as Service[Name] extends (...asked: never[]) => Promise<unknown> ? Name : never
  ]: Service[Name];
};

/** Functions of a service whose code is read with their first call: agents list all tools, and use few. */
export function later<Service extends object, Name extends keyof Answering<Service>>(
  load: () => Promise<Service>,
  names: readonly Name[],
): Pick<Answering<Service>, Name> {
  let loading: Promise<Service> | undefined;
  const call = (name: Name) => {
    return async (...asked: unknown[]) => {
      const service = await (loading ??= load());
      return (service[name as unknown as keyof Service] as (...asked: unknown[]) => Promise<unknown>)(...asked);
    };
  };
  return Object.fromEntries(names.map((name) => [name, call(name)])) as Pick<Answering<Service>, Name>;
}
