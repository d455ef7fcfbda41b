import { icons, type IconName } from './icons.data.ts';

interface IconProps {
  name: IconName;
  /** 16 in the editor, 13 to 15 beside small text, 18 on Home. */
  size?: number | undefined;
  className?: string | undefined;
}

/** A sign by its name. It says nothing aloud: name the control that holds it. */
export function Icon({ name, size = 16, className = 'flex-none' }: IconProps) {
  const Drawing = icons[name];
  return <Drawing aria-hidden size={size} stroke={1.75} className={className} />;
}
