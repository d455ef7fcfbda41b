/*
 * Draws one icon link with a tooltip for each entry of `places` that has an address in
 * `CHANNEL.community`. A click is also reported through `track`.
 */
import IconBrandDiscord from '@tabler/icons-react/icons/IconBrandDiscord';
import IconBrandReddit from '@tabler/icons-react/icons/IconBrandReddit';
import { buttonLook } from '@vantora/kit/controls/Button.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { track } from './reports.ts';

const places = {
  discord: { label: 'Vantora on Discord', Icon: IconBrandDiscord },
  reddit: { label: 'Vantora on Reddit', Icon: IconBrandReddit },
};

/** Where people talk about the app. A build that names no such place shows none. */
export function CommunityLinks({ from }: { from: 'home' | 'learn' }) {
  // The key of an entry finds its address and goes into the tracked name: `discord` pressed on
  // Home gives `community_opened:discord:home`.
  return Object.entries(places).map(([target, { Icon, label }]) => {
    // Without `community`, or without this key in it, the address is undefined and the `&&` below
    // draws nothing for the entry.
    const address = CHANNEL.community?.[target as keyof typeof places];
    return (
      address && (
        <Tooltip key={target} label={label}>
          <a
            href={address}
            target="_blank"
            rel="noopener noreferrer"
            aria-label={label}
            onClick={() => track(`community_opened:${target}:${from}`)}
            className={`${buttonLook('plain', 'control')} px-2!`}
          >
            <Icon size={16} stroke={1.75} />
          </a>
        </Tooltip>
      )
    );
  });
}
