const LOAD_MS = 10_000;
const DIALOG_MS = 60_000;

/**
 * Prints by the page's own dialog, from a frame that nobody sees: for a window without the host's printing. True once
 * the dialog has been dealt with, whatever the user chose there.
 */
export function printInFrame(html: string): Promise<boolean> {
  const frame = document.createElement('iframe');
  frame.setAttribute('aria-hidden', 'true');
  frame.setAttribute('tabindex', '-1');
  frame.style.cssText = 'position: fixed; left: -10000px; top: 0; width: 380px; height: 600px; border: 0';
  frame.srcdoc = html;
  return new Promise((resolve) => {
    const end = (printed: boolean) => {
      clearTimeout(limit);
      frame.remove();
      resolve(printed);
    };
    let limit = setTimeout(end, LOAD_MS, false);
    frame.addEventListener('load', () => {
      const page = frame.contentWindow;
      // An empty page may still be filling; the limit ends the wait.
      if (!page?.document.body?.innerHTML.trim()) return;
      clearTimeout(limit);
      limit = setTimeout(end, DIALOG_MS, true);
      page.addEventListener('afterprint', () => end(true), { once: true });
      try {
        page.focus();
        page.print();
      } catch {
        end(false);
      }
    });
    document.body.append(frame);
  });
}
