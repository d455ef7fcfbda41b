import { Floating, type FloatingProps } from './Floating.tsx';

/** More of a thing than a tooltip says, while the pointer or the keys rest on it. Nothing in it can be pressed. */
export function HoverCard(props: Omit<FloatingProps, 'className'>) {
  return <Floating role="tooltip" {...props} className="pointer-events-none w-60 p-1.5" />;
}
