import { useEffect, useRef } from 'react';

interface BarcodeDetector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}

declare global {
  interface Window {
    /** Barcode Detection API, which many browsers lack. */
    BarcodeDetector?: new (options: {
      formats: string[];
    }) => BarcodeDetector;
  }
}

const SCAN_INTERVAL_MS = 700;

/** False without the Barcode Detection API, and on plain http, where browsers offer no camera. */
export const canScan = () => window.BarcodeDetector !== undefined && navigator.mediaDevices !== undefined;

interface QrCameraProps {
  onRead: (text: string) => void;
  onFailure: () => void;
}

/** Camera image that is scanned until it contains a QR code. The camera runs only while the component is mounted. */
export function QrCamera({ onRead, onFailure }: QrCameraProps) {
  const picture = useRef<HTMLVideoElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the camera starts once
  useEffect(() => {
    let stream: MediaStream | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isStopped = false;
    const stop = () => {
      isStopped = true;
      clearTimeout(timer);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    async function scan(detector: BarcodeDetector, video: HTMLVideoElement) {
      const [code] = await detector.detect(video).catch(() => []);
      if (isStopped) return;
      if (code) {
        stop();
        onRead(code.rawValue);
      } else timer = setTimeout(scan, SCAN_INTERVAL_MS, detector, video);
    }

    async function start() {
      const video = picture.current;
      if (!window.BarcodeDetector || !video) throw new Error('Nothing can be scanned here');
      const detector = new window.BarcodeDetector({ formats: ['qr_code'] });
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      if (isStopped) return stop();
      video.srcObject = stream;
      scan(detector, video);
    }

    start().catch(() => isStopped || onFailure());
    return stop;
  }, []);
  return <video ref={picture} className="qr-camera" autoPlay muted playsInline />;
}
