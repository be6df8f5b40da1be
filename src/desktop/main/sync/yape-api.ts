import type { YapeNotices, YapePairingCode, YapePhone } from '../../../core/types/backend-services';
import { askBackend } from '../core-service/backend';
import type { BackendConnection } from '../core-service/terminal-settings';
import { explained } from './request-failures';

/** Every failure tells the cashier what to do: look at the phone and go on charging. */
async function yapeApi<Answer>(
  connection: BackendConnection | null,
  method: 'GET' | 'POST',
  path: string,
  body?: Record<string, unknown>,
): Promise<Answer> {
  if (!connection) throw new Error('Sin conexión con Mostral: confirma el yapeo a mano.');
  const answer = await explained(askBackend(connection, `/v1/yape${path}`, { method, body, timeoutMs: 8000 }), {
    slow: 'Mostral tardó en responder: confirma el yapeo a mano.',
    offline: 'Sin internet: confirma el yapeo a mano.',
  });
  if (!answer.ok) throw new Error(answer.reason ?? `Mostral respondió ${answer.status}.`);
  return answer.body as Answer;
}

const part = encodeURIComponent;

export const yapeClient = (connection: () => BackendConnection | null) => ({
  yapeVincular: (siteId: string) => yapeApi<YapePairingCode>(connection(), 'POST', '/vincular', { siteId }),
  yapeAvisos: (siteId: string, desde: string) =>
    yapeApi<YapeNotices>(connection(), 'GET', `/avisos?site_id=${part(siteId)}&desde=${part(desde)}`),
  yapeReclamar: (avisoId: string) => yapeApi<unknown>(connection(), 'POST', `/avisos/${part(avisoId)}/reclamar`, {}),
  async yapeLiberar(avisoId: string) {
    await yapeApi(connection(), 'POST', `/avisos/${part(avisoId)}/liberar`, {});
  },
  async yapeCelulares(siteId: string) {
    const { celulares } = await yapeApi<{ celulares: YapePhone[] }>(
      connection(),
      'GET',
      `/dispositivos?site_id=${part(siteId)}`,
    );
    return celulares;
  },
  async yapeDesconectar(deviceId: string) {
    await yapeApi(connection(), 'POST', `/dispositivos/${part(deviceId)}/desconectar`, {});
  },
});
