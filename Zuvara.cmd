@echo off
rem A double click starts the program; this window stays open beside it.
title Zuvara
cd /d "%~dp0"
where node >nul 2>nul
if errorlevel 1 (
  echo Zuvara needs Node.js: install it from https://nodejs.org, then start this again.
  pause
  exit /b 1
)
node scripts\zuvara.mjs start %*
if errorlevel 1 pause
