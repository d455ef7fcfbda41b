import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type {
  AccessMode,
  ReviewEntitlements,
  ReviewRole,
  ReviewStatus,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';

interface AccessWords {
  title: string;
  detail: string;
  icon: IconName;
}

const inWorkspace = (name: string | undefined) => name ?? 'your workspace';

/** Who can open a link, in a list of links. */
export const accessTitles = (workspace?: string): Record<AccessMode, string> => ({
  private: 'Only you',
  invite: 'Only people you invite',
  team: `Anyone in ${inWorkspace(workspace)}`,
  public: 'Anyone with the link',
});

/** What the owner chooses from. */
export function accessChoices(workspace?: string): (AccessWords & { value: Exclude<AccessMode, 'private'> })[] {
  const titles = accessTitles(workspace);
  return [
    { value: 'invite', title: titles.invite, detail: 'They sign in with the invited email', icon: 'lock' },
    {
      value: 'team',
      title: titles.team,
      detail: 'Anyone in the workspace with the link',
      icon: 'building',
    },
    { value: 'public', title: titles.public, detail: 'No sign-in needed', icon: 'globe' },
  ];
}

export const mayHaveAccess = (access: AccessMode, entitlements: ReviewEntitlements | null): boolean =>
  access === 'public' ||
  access === 'private' ||
  entitlements?.allowed_collaborative_access_modes.includes(access) === true;

/** What follows from the access; `invited` is null until the people are known. */
export function generalAccessText({ access, held }: ReviewStatus, invited: number | null): string | null {
  if (access === 'team') return 'Anyone in the workspace with the link can open it.';
  if (access === 'public')
    return held
      ? 'Paused for anyone with the link while we review a report.'
      : 'Anyone with the link can open it. No sign-in needed.';
  if (invited === null) return null;
  if (invited === 0) return 'Only you can open it until you invite someone.';
  return access === 'private'
    ? "Invited people can't open it yet. Choose this again to let them in."
    : 'They sign in with the invited email.';
}

export const roleWords: Record<ReviewRole, string> = {
  commenter: 'Can comment',
  viewer: 'Can view',
  editor: 'Can edit',
};
export const roles = Object.keys(roleWords) as ReviewRole[];

/** How usage records name the roles. */
export const roleRecords: Record<ReviewRole, string> = { viewer: 'view', commenter: 'comment', editor: 'edit' };

/**
 * Whether people can be let into the project itself. `disabled`: those who are stay, and nobody new is. `locked-public`:
 * not by a link that anybody may have.
 */
export type EditOffer = 'hidden' | 'locked-public' | 'offered' | 'disabled';

export const editOffer = (sharesFiles: boolean, entitlements: ReviewEntitlements | null): EditOffer =>
  !sharesFiles ? 'hidden' : entitlements?.can_offer_edit === false ? 'disabled' : 'offered';
