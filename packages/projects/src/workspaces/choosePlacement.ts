export interface Workspace {
  space_id: string;
  name: string;
  /** "personal", or a kind of team. */
  kind: string;
  can_create_review: boolean;
  /** Its review pages show the plan of a film that has no video yet. */
  storyboards?: boolean;
  /** This computer is signed in to it. */
  bound: boolean;
}

export interface Placement {
  /** Where new projects go. */
  space: Workspace | null;
  /** The person chose it on this computer. */
  local: boolean;
}

/** `spaces`: null while they cannot be read. `lost`: what the person chose here is no longer theirs to use. */
export function choosePlacement(
  spaces: readonly Workspace[] | null,
  current: Placement,
): Placement & { lost: boolean } {
  if (!spaces) return { ...current, lost: false };
  const bound = spaces.find((space) => space.bound);
  if (bound) return { space: bound, local: false, lost: false };
  const allowed = spaces.filter((space) => space.can_create_review);
  const chosen = current.local && allowed.find(({ space_id }) => space_id === current.space?.space_id);
  if (chosen) return { space: chosen, local: true, lost: false };
  return { space: allowed.find(({ kind }) => kind === 'personal') ?? null, local: false, lost: current.local };
}
