/** The codes printed on goods; a QR code is none of them. */
const FORMATS = ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128'];

/** The browser's own detector, which the compiler's libraries don't know yet. */
interface BarcodeDetector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}
type BarcodeDetectorClass = new (options: { formats: string[] }) => BarcodeDetector;

const detectorClass = () => (globalThis as { BarcodeDetector?: BarcodeDetectorClass }).BarcodeDetector;

/** Where the camera is refused for good, no button may offer it. Asked at the start: screens want the answer at once. */
let refused = false;
globalThis.navigator?.permissions?.query({ name: 'camera' }).then(
  (permission) => {
    const follow = () => {
      refused = permission.state === 'denied';
    };
    follow();
    permission.addEventListener('change', follow);
  },
  () => undefined,
);

/** Whether this machine can read barcodes with its camera. */
export const camaraLeeCodigos = () => !!detectorClass() && !!navigator.mediaDevices?.getUserMedia && !refused;

/** Nothing on a platform that can't read codes. */
export function crearDetector(): BarcodeDetector | undefined {
  const Detector = detectorClass();
  return Detector && new Detector({ formats: FORMATS });
}
