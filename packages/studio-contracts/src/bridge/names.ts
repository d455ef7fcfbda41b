/**
 * How a page calls a channel: "agent:add-custom" is `desktop.agent.addCustom`, the event "agent:chosen" is
 * `desktop.agent.onChosen`. Channels whose page name says more than that are listed here.
 */
const otherNames = {
  'presence:move': 'moveBy',
  'presence:project': 'reportProject',
  'presence:dragging': 'setDragging',
  'presence:interactive': 'setInteractive',
  'screenHelper:drag': 'startDrag',
  'watcher:changed': 'onChange',

  // A channel is a call or an event, never both.
  'podcast:gradeProgress': 'onGrade',
  'streamClips:statusChanged': 'onStatus',
  'streamClips:twitchStatusChanged': 'onTwitchStatus',
  'sync:statusChanged': 'onStatus',
  'usage:statusChanged': 'onStatus',
} as const;

type OtherNames = typeof otherNames;

type Camel<Text extends string> = Text extends `${infer Head}-${infer Tail}`
  ? `${Head}${Capitalize<Camel<Tail>>}`
  : Text;

type LastPart<Channel extends string> = Channel extends `${string}:${infer Last}` ? Camel<Last> : never;

export type PageName<Channel extends string, Kind> = Channel extends keyof OtherNames
  ? OtherNames[Channel]
  : Kind extends 'event'
    ? `on${Capitalize<LastPart<Channel>>}`
    : LastPart<Channel>;

export function pageName(channel: string, kind: string): string {
  if (channel in otherNames) return otherNames[channel as keyof OtherNames];
  const name = channel.slice(channel.indexOf(':') + 1).replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
  return kind === 'event' ? `on${name.charAt(0).toUpperCase()}${name.slice(1)}` : name;
}
