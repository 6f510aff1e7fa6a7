import type { ReactNode } from 'react';
import icon from '../../public/icon.svg';
import { LanguageSwitcher } from '../shell/LanguageSwitcher.tsx';
import { getClientVersion } from '../shell/start/appVersion.ts';
import { isWebDeployment } from '../shell/start/device.ts';
import { classes } from '../shell/ui/classes.ts';
import { PairingLogoButton } from './PairingLogoButton.tsx';
import './publicLayout.css';

interface PublicLayoutProps {
  /** Puts two cards side by side if the window is wide enough. */
  isWide?: boolean;
  /** Action of the logo. By default, it opens the server pairing. */
  onLogoPress?: () => void;
  children: ReactNode;
}

/** Layout of all screens before sign-in: a striped awning, and below it one or two cards. */
export function PublicLayout({ isWide, onLogoPress, children }: PublicLayoutProps) {
  return (
    <div className={classes('door', isWide && 'wide')}>
      <header>
        <div className="awning" />
        <LanguageSwitcher />
        <Logo onPress={onLogoPress} />
      </header>
      <main>{children}</main>
      <footer className="small-print">Vantiro v{getClientVersion()}</footer>
    </div>
  );
}

function Logo({ onPress }: { onPress: (() => void) | undefined }) {
  const name = (
    <>
      <img src={icon} alt="" />
      Vantiro
    </>
  );
  if (onPress) {
    return (
      <button type="button" className="vantiro" onClick={onPress}>
        {name}
      </button>
    );
  }
  // A client from a web host cannot be paired with another server.
  if (isWebDeployment()) return <p className="vantiro">{name}</p>;
  return <PairingLogoButton>{name}</PairingLogoButton>;
}
