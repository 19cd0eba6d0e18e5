import { create } from 'zustand';
import { initialPanelData } from './initial-data';
import type { PanelState } from './types';

export const usePanelStore = create<PanelState>()(() => initialPanelData as PanelState);

export type * from './types';
