import { create } from 'zustand';
import { initialAppData } from './initial-data';
import type { AppState } from './types';

export const useAppStore = create<AppState>()(() => initialAppData as AppState);

export type * from './types';
