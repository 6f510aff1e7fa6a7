import { useEffect, useRef } from 'react';

interface BarcodeDetector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}

declare global {
  interface Window {
    /** The browser's own; many have none. */
    BarcodeDetector?: new (options: {
      formats: string[];
    }) => BarcodeDetector;
  }
}

const PERIOD = 700;

/** On plain http browsers offer no camera. */
export const canScan = () => window.BarcodeDetector !== undefined && navigator.mediaDevices !== undefined;

interface QrCameraProps {
  onRead: (text: string) => void;
  onFailure: () => void;
}

/** What the camera sees, until there is a QR code in it. The camera runs only while this is there. */
export function QrCamera({ onRead, onFailure }: QrCameraProps) {
  const picture = useRef<HTMLVideoElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the camera starts once
  useEffect(() => {
    let stream: MediaStream | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isOver = false;
    const stop = () => {
      isOver = true;
      clearTimeout(timer);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    async function look(detector: BarcodeDetector, video: HTMLVideoElement) {
      const [code] = await detector.detect(video).catch(() => []);
      if (isOver) return;
      if (code) {
        stop();
        onRead(code.rawValue);
      } else timer = setTimeout(look, PERIOD, detector, video);
    }

    async function start() {
      const video = picture.current;
      if (!window.BarcodeDetector || !video) throw new Error('Nothing can be scanned here');
      const detector = new window.BarcodeDetector({ formats: ['qr_code'] });
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      if (isOver) return stop();
      video.srcObject = stream;
      look(detector, video);
    }

    start().catch(() => isOver || onFailure());
    return stop;
  }, []);
  return <video ref={picture} className="qr-camera" autoPlay muted playsInline />;
}
