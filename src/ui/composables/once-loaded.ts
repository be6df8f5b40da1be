import { onScopeDispose, watch } from 'vue';

/**
 * For what is typed or scanned before a list has arrived: in the first moments after the start it counts like any other.
 * Answers what runs an action at once, or when the list is there, in the order asked.
 */
export function useOnceLoaded(isLoading: () => boolean | undefined) {
  const asked: (() => void)[] = [];
  const goOn = () => {
    for (const act of asked.splice(0)) act();
  };
  watch(isLoading, (loading) => loading || goOn(), { flush: 'post' });
  // Nobody may wait for a screen that is gone.
  onScopeDispose(goOn);

  return <Result>(act: () => Result): Result | Promise<Result> =>
    isLoading()
      ? new Promise<void>((resolve) => {
          asked.push(resolve);
        }).then(act)
      : act();
}
