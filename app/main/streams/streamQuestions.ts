/*
 * Puts into words what a stream action will do, so that somebody can agree to it or not. Each
 * question has a message, a detail and the label of its yes button; those that end something also
 * carry stops. The texts for connecting and posting are built from the values handed in, the
 * others are fixed. Nothing here carries out an action, so a change in what one does needs its
 * sentence changed by hand.
 */
import { channelAddress, type StreamConnect, type StreamPost } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { channelName } from '@vantora/streams/chat/channelName.ts';

/** What a connect does, for somebody who has not seen the form. */
export function connectQuestion({ autoPost, autoRecord, channel: typed, password, vision }: StreamConnect) {
  // Three outcomes that the detail below tells apart: null when nothing but blanks was typed,
  // undefined when the typed text gives no channel name, otherwise the name. Merging null and
  // undefined would tell somebody with a typing mistake that merely no chat is read.
  const channel = typed.trim() ? channelName(typed) : null;
  const detail = [
    'A page outside Vantora’s window wants to watch your stream and cut clips from it.',
    `It connects to OBS on this computer, starts its replay buffer${autoRecord ? ', records your stream' : ''} and saves the Stream Clips settings and password from the panel.`,
    channel === undefined
      ? 'The channel typed isn’t a Twitch channel name, so this ends any session now running and connects nothing.'
      : channel === null
        ? 'It reads no Twitch chat.'
        : `It reads the chat of ${channelAddress(channel)} to find moments.`,
    password === undefined
      ? 'It uses the OBS password already saved.'
      : password
        ? 'It saves a new OBS password.'
        : 'It forgets the saved OBS password.',
    ...(autoPost
      ? ['Auto-post is on: it posts the clips it cuts to your YouTube channel, publicly, after a hold you can stop.']
      : []),
    ...(vision
      ? ['Four frames from every 30 seconds of your stream go to Zentrik to pick moments, billed to your plan.']
      : []),
    'Connect only if you just pressed Connect yourself.',
  ];
  // Options that are off spread an empty array, so they leave no empty paragraph between the blank
  // lines.
  return { message: 'Connect Stream Clips to OBS?', detail: detail.join('\n\n'), yes: 'Connect' };
}

export const questions = {
  disconnect: {
    message: 'Stop watching your stream?',
    detail: 'Clips that are finished are kept. What isn’t cut yet won’t be.',
    yes: 'Stop watching',
    stops: true,
  },
  watchNext: {
    message: 'Watch your next stream?',
    detail: 'Vantora waits for OBS to go live or to record, and cuts clips from it as before.',
    yes: 'Watch',
  },
  twitchConnect: {
    message: 'Sign in with Twitch?',
    detail: 'Vantora then reads your channel’s chat in your name, and sees which clips viewers make.',
    yes: 'Sign in',
  },
  twitchDisconnect: {
    message: 'Sign out of Twitch?',
    detail: 'Chat is still read, but clips that viewers make no longer count.',
    yes: 'Sign out',
    stops: true,
  },
};

/**
 * Only the answer to “stop” carries stops. Both have the clip's path as scope, which tells apart
 * questions about two clips with the same title.
 */
export const postQuestion = (what: 'approve' | 'stop', { path, title }: StreamPost) =>
  what === 'approve'
    ? {
        message: `Post “${title}” to YouTube?`,
        detail: 'It goes to your channel as a public video that is “not made for kids”, right away.',
        yes: 'Post',
        scope: path,
      }
    : {
        message: `Keep “${title}” from being posted?`,
        detail: 'The clip itself stays as it is.',
        yes: 'Stop it',
        scope: path,
        stops: true,
      };
