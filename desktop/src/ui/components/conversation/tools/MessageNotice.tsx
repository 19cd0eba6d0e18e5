import { MessageBox } from '../../shared/MessageBox';

/** What the service had to say about a call beside its result. */
export const MessageNotice = ({ text }: { text: string }) => (
  <MessageBox tone="warning">
    <span className="whitespace-pre-wrap">{text}</span>
  </MessageBox>
);
