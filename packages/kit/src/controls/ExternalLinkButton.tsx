/*
 * Draws a real link in the look of a button, so that the browser opens it in its own way, with
 * `primary` choosing between the "go" and "line" looks.
 */
import type { ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { type ButtonSize, buttonLook } from './Button.tsx';

interface ExternalLinkButtonProps {
  href: string;
  primary?: boolean | undefined;
  size?: ButtonSize | undefined;
  /**
   * Runs as the link is pressed; the new tab opens besides.
   */
  onClick?: (() => void) | undefined;
  children: ReactNode;
}

/** Opens an address in the person's browser, without telling it where they came from. */
export function ExternalLinkButton({
  href,
  primary = false,
  size = 'control',
  onClick,
  children,
}: ExternalLinkButtonProps) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
      className={buttonLook(primary ? 'go' : 'line', size)}
    >
      {children}
      <Icon name="externalLink" size={13} />
    </a>
  );
}
