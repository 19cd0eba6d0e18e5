/** The WhatsApp bridge is not part of this version: nothing runs, and starting one says so. */
import type { ChannelBridgeStatus } from '../../shared/types';
import { unavailable } from './unavailable';

export async function spawnWhatsAppBridge(_accountId: string): Promise<void> {
  unavailable('The WhatsApp bridge');
}

export async function stopWhatsAppBridge(_accountId: string): Promise<void> {}

export function getWhatsAppBridgeStatus(accountId: string): ChannelBridgeStatus {
  return { accountId, status: 'stopped' };
}

export async function autoStartBridges(): Promise<void> {}
export function stopAllWhatsAppBridges(): void {}
export function cleanupOrphanedBridges(): void {}
