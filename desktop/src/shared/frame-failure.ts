/** What a frame whose site can't be shown tells its page: a message with this member. */
export const FRAME_FAILURE = 'kavuFrameFailure';

export type FrameFailure = 'refused' | 'unreachable';
