import { computed, onScopeDispose, proxyRefs, ref, shallowRef, watch } from 'vue';
import { avisosQueCalzan, esMetodoYape } from '../../../../core/domain/sales/yape';
import type { PaymentPartInput } from '../../../../core/types/sales';
import type { YapeCuenta } from '../../../../core/types/sites';
import type { AvisoYape } from '../../../../core/types/yape';
import { useInFront } from '../../../composables/useInFront';
import { usePos } from '../../../stores/pos-store';
import { readTillSite } from '../../cash/till-site';
import type { Tenders } from './useTenders';

const POLL_MS = 2500;
/** The customer may have paid while the cashier was still scanning. */
const PAID_BEFORE_MS = 300_000;
/** A phone reports every minute or so; silent for longer, it is off or locked. */
const PHONE_SILENT_MS = 180_000;

/** Makes sure that a Yape payment arrived at the shop's own phone before the goods leave. */
export function useYapeConfirmation(tenders: Tenders) {
  const pos = usePos();
  const inFront = useInFront();

  const methods = computed(() => tenders.tenders.filter(esMetodoYape));
  const amount = computed(() => methods.value.reduce((sum, method) => sum + tenders.amountOf(method), 0));

  const siteId = ref('');
  const account = shallowRef<YapeCuenta>();
  readTillSite(pos).then((till) => {
    siteId.value = till.siteId;
    account.value = till.account;
  });

  /** The wait for one amount; another amount is another wait. */
  let wait = { since: new Date().toISOString() };
  let closed = false;
  const confirmedAt = ref('');
  /** The notice taken for this payment: no other sale can take it. */
  const claimed = shallowRef<AvisoYape>();
  const candidates = shallowRef<readonly AvisoYape[]>([]);
  const phone = ref<'alive' | 'silent' | 'unreachable'>();
  /** Once the cashier has undone a confirmation, the system takes no notice by itself: it would be the same one. */
  let undone = false;
  /** With a payment on its way the notice is spent, unless the payment is refused. */
  let paying = false;

  const isWanted = computed(() => account.value !== undefined && amount.value > 0);
  const isPending = computed(() => isWanted.value && !confirmedAt.value);

  const confirm = () => {
    confirmedAt.value = new Date().toISOString();
  };
  const giveBack = ({ avisoId }: AvisoYape) => pos.yapeLiberar(avisoId).catch(() => undefined);

  function release() {
    if (claimed.value && !paying) giveBack(claimed.value);
    claimed.value = undefined;
    confirmedAt.value = '';
  }

  function waitAnew() {
    release();
    candidates.value = [];
    undone = false;
    wait = { since: new Date().toISOString() };
  }
  watch(amount, waitAnew);

  function undo() {
    undone = true;
    release();
  }

  let claiming = false;
  async function claim(notice: AvisoYape) {
    if (claiming) return;
    claiming = true;
    const own = wait;
    try {
      await pos.yapeReclamar(notice.avisoId);
      // Meanwhile the amount changed or the dialog closed: the money is for something else.
      if (closed || own !== wait) giveBack(notice);
      else {
        claimed.value = notice;
        candidates.value = [];
        confirm();
      }
    } catch {
      // Another till was faster; the next look finds what is left.
    } finally {
      claiming = false;
    }
  }

  let looking = false;
  async function look() {
    if (looking) return;
    looking = true;
    try {
      const from = new Date(Date.parse(wait.since) - PAID_BEFORE_MS).toISOString();
      const { avisos, celular } = await pos.yapeAvisos(siteId.value, from);
      const lastSign = Date.parse(celular?.ultimoLatidoAt ?? '');
      phone.value = celular ? (Date.now() - lastSign < PHONE_SILENT_MS ? 'alive' : 'silent') : undefined;
      if (!isPending.value) return;
      const matching = avisosQueCalzan(avisos, amount.value, wait.since, PAID_BEFORE_MS);
      const [only, another] = matching;
      if (only && !another && !undone) await claim(only);
      else candidates.value = matching;
    } catch {
      phone.value = 'unreachable';
    } finally {
      looking = false;
    }
  }

  watch(
    () => isPending.value && siteId.value !== '' && inFront.value,
    (waiting, _, onCleanup) => {
      if (!waiting) return;
      void look();
      const timer = setInterval(look, POLL_MS);
      onCleanup(() => clearInterval(timer));
    },
  );

  onScopeDispose(() => {
    closed = true;
    release();
  });

  /** Charges; money taken uses up the confirmation, a refusal leaves it for the next try. */
  async function whilePaying(charge: () => Promise<boolean>) {
    paying = true;
    try {
      const charged = await charge();
      if (charged) waitAnew();
      return charged;
    } finally {
      paying = false;
    }
  }

  /** The confirmation goes along with what is paid by Yape. */
  function stamp(part: PaymentPartInput): PaymentPartInput {
    if (!confirmedAt.value || !methods.value.some(({ code }) => code === part.methodCode)) return part;
    const notice = claimed.value;
    const yapeAviso = notice && { avisoId: notice.avisoId, pagador: notice.nombre };
    return { ...part, yapeVerificado: true, ...(yapeAviso && { yapeAviso }) };
  }

  return proxyRefs({
    ...{ account, amount, isWanted, isPending, phone, confirmedAt, claimed, candidates },
    ...{ confirm, undo, claim, whilePaying, stamp },
  });
}

export type YapeConfirmation = ReturnType<typeof useYapeConfirmation>;
