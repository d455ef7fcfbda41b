/** What a failed post comes to for the person; reports on usage count the same words. */
export const PUBLISH_FAILURE_VIEWS = [
  ...(['day_full', 'held', 'rejected', 'too_big', 'reconnect', 'retry'] as const),
  ...(['unknown_outcome', 'offline', 'server_error', 'restricted', 'signed_out', 'no_channel'] as const),
] as const;

export type PublishFailureView = (typeof PUBLISH_FAILURE_VIEWS)[number];

/** The line went, or the service broke, while a post was being ordered: it may be out. */
export const UNANSWERED = 'submit_unanswered';

const groups: [PublishFailureView, string[]][] = [
  ['unknown_outcome', [UNANSWERED]],
  ['day_full', ['quota_full', 'quota_exceeded', 'daily_limit_reached', 'channel_upload_limit']],
  ['held', ['screening_held', 'screening_timed_out']],
  ['rejected', ['screening_rejected']],
  ['too_big', ['video_too_large', 'video_too_long', 'export_too_large', 'export_too_long']],
  ['reconnect', ['auth_revoked', 'not_connected', 'missing_scope', 'account_changed']],
  [
    'restricted',
    [
      ...['publishing_restricted', 'approval_required', 'feature_disabled', 'feature_unavailable'],
      ...['space_forbidden', 'publish_project'],
    ],
  ],
  ['signed_out', ['login_required', 'invalid_credentials']],
  ['no_channel', ['channel_not_found']],
  [
    'retry',
    [
      ...['video_not_found', 'video_not_ready', 'edit_not_rendered', 'variant_unavailable', 'waitlist_expired'],
      ...['no_export', 'export_stale', 'export_not_mp4', 'video_unreadable', 'file_missing', 'no_workspace'],
      ...['invalid_request', 'invalid_title', 'invalid_description', 'invalid_tags', 'invalid_privacy_status'],
      ...['made_for_kids_required', 'invalid_thumbnail_at_seconds'],
    ],
  ],
];
const brokenOnTheWay = new Set(['bad_authorize_url', 'desktop_connect_failed', 'connect_unavailable']);

interface Failed {
  code: string;
  status: number;
  job?: { options?: { not_launched?: boolean } } | undefined;
}

export function publishFailureView({ code, job, status }: Failed): PublishFailureView {
  const view = groups.find(([, codes]) => codes.includes(code))?.[0];
  if (view === 'unknown_outcome') return view;
  if (brokenOnTheWay.has(code) || (status >= 500 && !job)) return 'server_error';
  // What is refused on this computer has no status either, but says what is wrong.
  if (view) return view;
  if (status === 0) return 'offline';
  if (!job || job.options?.not_launched === true) return 'retry';
  return 'unknown_outcome';
}
