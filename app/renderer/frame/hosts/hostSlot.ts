/**
 * A named table of members that one part of the page fills and any other reads, for what cannot be imported without
 * a cycle: a panel low down that opens a screen which shows that panel. Everything else is imported.
 */
export function createHostSlot<Members extends object>(refusal: (member: string) => string) {
  let bound: object | undefined;

  return {
    /** May be called several times; a member bound again keeps the later definition, getters stay getters. */
    bind(parts: Partial<Members>): void {
      bound = Object.defineProperties(
        { ...bound },
        {
          ...(bound && Object.getOwnPropertyDescriptors(bound)),
          ...Object.getOwnPropertyDescriptors(parts),
        },
      );
    },
    /** Looks each member up when it is read. */
    host: new Proxy({} as Members, {
      get(_, member) {
        if (!bound || !(member in bound)) throw new Error(refusal(String(member)));
        return bound[member as keyof typeof bound];
      },
      has: (_, member) => Boolean(bound) && member in bound!,
    }),
  };
}
