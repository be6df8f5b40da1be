import { unitLabel } from '../../core/domain/catalogue/unit-catalog';
import type { ReceivedGoods } from '../../core/types/purchases';
import { confirmar } from './usePrompt';

interface PaperLine extends ReceivedGoods {
  productId?: string;
  name: string;
  quantity: number;
  unitCode: string;
  unitCost?: number;
  unitPrice?: number;
}

const told = (lines: readonly PaperLine[]) =>
  JSON.stringify(
    lines.map(({ productId, quantity, unitCode, unitCost, unitPrice, lotCode, expiresAt, serialNumbers }) => [
      ...[productId, quantity, unitCode, unitCost, unitPrice],
      ...[lotCode, expiresAt, serialNumbers],
    ]),
  );

export const tellTheSame = (some: readonly PaperLine[], others: readonly PaperLine[]) => told(some) === told(others);

/**
 * Two people can have one paper before them. Its lines are saved whole: who would undo what somebody else has written since
 * decides, and sees it.
 */
export async function mayReplace(opened: readonly PaperLine[], now: readonly PaperLine[], paper: string) {
  if (tellTheSame(opened, now)) return true;
  return confirmar({
    title: `${paper} cambió`,
    message: 'Otra persona guardó cambios mientras trabajabas aquí. Quedó así:',
    items: now.map(({ name, quantity, unitCode }) => ({ texto: `${name}: ${quantity} ${unitLabel(unitCode)}` })),
    footer: '¿Guardar lo tuyo en su lugar?',
    confirmLabel: 'Guardar lo mío',
    cancelLabel: 'Revisar',
  });
}
