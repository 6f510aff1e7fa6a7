import type { ReactNode } from 'react';
import icon from '../../public/icon.svg';
import { LanguageSwitcher } from '../shell/LanguageSwitcher.tsx';
import { getClientVersion } from '../shell/start/appVersion.ts';
import { isWebDeployment } from '../shell/start/device.ts';
import { classes } from '../shell/ui/classes.ts';
import { LogoButton } from './LogoButton.tsx';
import './door.css';

interface DoorProps {
  /** Holds two cards side by side, where there is room. */
  isWide?: boolean;
  children: ReactNode;
}

/** What everybody sees before signing in: the awning of the shop, and below it one card or two. */
export function Door({ isWide, children }: DoorProps) {
  const name = (
    <>
      <img src={icon} alt="" />
      Vantiro
    </>
  );
  return (
    <div className={classes('door', isWide && 'wide')}>
      <header>
        <div className="awning" />
        <LanguageSwitcher />
        {/* The client of a web host has no other server. */}
        {isWebDeployment() ? <p className="vantiro">{name}</p> : <LogoButton>{name}</LogoButton>}
      </header>
      <main>{children}</main>
      <footer className="small-print">Vantiro v{getClientVersion()}</footer>
    </div>
  );
}
