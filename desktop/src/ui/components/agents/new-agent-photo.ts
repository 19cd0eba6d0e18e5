/** The picture that somebody has chosen for an agent that isn't made yet. It waits with the rest of the form. */
import { useState } from 'react';
import { decodeBase64, encodeBase64 } from '../../services/base64';
import { keepDraft, keptDraft } from '../../services/drafts';

interface KeptPhoto {
  name: string;
  type: string;
  data: string;
}

const draftName = (key: string): string => `agent-photo:${key}`;

export const photoFile = ({ name, type, data }: KeptPhoto): File => new File([decodeBase64(data)], name, { type });

export function useNewAgentPhoto(key: string) {
  const [photo, setPhoto] = useState(() => keptDraft<KeptPhoto>(draftName(key)));
  const keep = (next?: KeptPhoto) => {
    setPhoto(next);
    keepDraft(draftName(key), next);
  };
  return {
    photo,
    url: photo && `data:${photo.type};base64,${photo.data}`,
    choose: async (file: File) => {
      const data = encodeBase64(new Uint8Array(await file.arrayBuffer()));
      keep({ name: file.name, type: file.type, data });
    },
    forget: () => keep(),
  };
}
