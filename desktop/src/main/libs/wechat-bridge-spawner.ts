/** The WeChat bridge is not part of this version: nothing runs, and starting one says so. */
import type { ChannelBridgeStatus } from '../../shared/types';
import { unavailable } from './unavailable';

export async function spawnWeChatBridge(_accountId: string): Promise<void> {
  unavailable('The WeChat bridge');
}

export async function stopWeChatBridge(_accountId: string): Promise<void> {}

export function getWeChatBridgeStatus(accountId: string): ChannelBridgeStatus {
  return { accountId, status: 'stopped' };
}

export async function autoStartWeChatBridges(): Promise<void> {}
export function stopAllWeChatBridges(): void {}
export function cleanupOrphanedWeChatBridges(): void {}
