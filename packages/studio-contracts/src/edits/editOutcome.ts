/**
 * Reports how an edit ended, in unions that callers tell apart by `status`.
 */
export type EditRefusal =
  | 'feature_disabled'
  | 'session_unavailable'
  | 'target_unaddressable'
  | 'target_not_found'
  | 'unsupported_text_target'
  | 'wrong_composition_file'
  | 'no_change';

/**
 * Only a commit carries a version and both texts; a refusal names its code.
 */
export type EditOutcome =
  | { status: 'committed'; version: string; before: string; after: string }
  | { status: 'refused'; code: EditRefusal; family: string; detail?: string }
  | { status: 'failed'; error: Error };

export type AnimationEdit =
  | { status: 'persisted'; ownsDragOffset?: true }
  | { status: 'blocked'; reason: string; detail?: string }
  | { status: 'element-offset' };
