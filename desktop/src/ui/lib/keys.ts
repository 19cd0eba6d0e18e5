interface KeyLike {
  key: string;
  shiftKey: boolean;
  keyCode?: number;
  isComposing?: boolean;
  nativeEvent?: { isComposing?: boolean; keyCode?: number };
}

/** The key belongs to an input method that is still composing; 229 is how some of them say so. */
export const isImeComposing = (event: Omit<KeyLike, 'key' | 'shiftKey'>): boolean =>
  [event, event.nativeEvent].some((source) => source?.isComposing === true || source?.keyCode === 229);

export const isSubmitEnterKey = (event: KeyLike): boolean =>
  event.key === 'Enter' && !event.shiftKey && !isImeComposing(event);
