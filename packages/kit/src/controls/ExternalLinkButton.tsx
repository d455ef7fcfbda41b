import type { ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { buttonLook } from './Button.tsx';

interface ExternalLinkButtonProps {
  href: string;
  primary?: boolean | undefined;
  onClick?: (() => void) | undefined;
  children: ReactNode;
}

/** Opens an address in the person's browser, without telling it where they came from. */
export function ExternalLinkButton({ href, primary = false, onClick, children }: ExternalLinkButtonProps) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
      className={buttonLook(primary ? 'go' : 'line', 'control')}
    >
      {children}
      <Icon name="externalLink" size={13} />
    </a>
  );
}
