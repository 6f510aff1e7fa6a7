import { Wifi } from 'lucide-react';
import { useState } from 'react';
import { Link, Navigate, useSearchParams } from 'react-router';
import { isLocalServerMode, isWebDeployment } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { PublicLayout } from '../PublicLayout.tsx';
import { JoinCard } from './JoinCard.tsx';
import { LocalServerSetupCard } from './LocalServerSetupCard.tsx';
import { OwnServerCard } from './OwnServerCard.tsx';
import { ScannerView } from './ScannerView.tsx';
import { useJoinServer } from './useJoinServer.ts';
import { useQrScanner } from './useQrScanner.ts';
import './network.css';

/** Connects the device to the shop's server, or makes it the server. A client from a web host has one already. */
export default function WorkNetworkScreen() {
  return isWebDeployment() ? <Navigate to="/login" replace /> : <WorkNetwork />;
}

function WorkNetwork() {
  const { t } = useTexts();
  const [parameters] = useSearchParams();
  const [isScannerOnly, setScannerOnly] = useState(parameters.get('scan') === '1');
  // After a failure, the full-screen scanner gives way to the form, where the address can be typed.
  const onFailure = () => setScannerOnly(false);
  const joining = useJoinServer({ onFailure });
  const scanner = useQrScanner({ onRead: joining.join, onFailure, isOpen: isScannerOnly });
  if (isScannerOnly) return <ScannerView scanner={scanner} />;
  return (
    <PublicLayout isWide>
      <div className="whole">
        <Link className="button quiet" to="/">
          <Wifi aria-hidden />
          {t('workNetwork.title')}
        </Link>
        <h1 className="title">{t('workNetwork.headline')}</h1>
      </div>
      {isLocalServerMode() ? <OwnServerCard /> : <LocalServerSetupCard />}
      <JoinCard joining={joining} scanner={scanner} />
    </PublicLayout>
  );
}
